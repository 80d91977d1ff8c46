/** Uses every part and every colour that the writer of a page is told of. */
const PAGES = {
  en: `<h1>The menu shows what a guest pays</h1>
<p class="lede">Prices on the tea house’s menu, with and without tax</p>
<div class="tldr"><h2>Bottom line</h2><p><b>Every price on the menu includes tax, and shops still see the net price.</b> The till stays as it is.</p></div>

<h2>Problem</h2>
<p>Guests read one price on the menu and pay another at the till. Every third question to the staff is about the difference.</p>
<figure class="fig"><div class="bars">
<div class="row"><span>Price on the menu</span><span class="track"><span class="bar" style="width:50%"></span></span><span class="val">12 a day</span></div>
<div class="row"><span>Questions about tax</span><span class="track"><span class="bar bad" style="width:100%"></span></span><span class="val">24 a day</span></div>
<div class="row"><span>After the trial week</span><span class="track"><span class="bar good" style="width:8%"></span></span><span class="val">2 a day</span></div>
</div><figcaption>What guests ask at the till. The trial week had the new prices.</figcaption></figure>
<figure class="fig"><div class="cells">${'<i class="on"></i>'.repeat(7)}${'<i class="ok"></i>'.repeat(4)}${'<i></i>'.repeat(13)}</div><figcaption>Teas on the menu: seven show a wrong price today, four are right, the others have none.</figcaption></figure>

<h2>Solution</h2>
<figure class="fig"><div class="ba">
<div class="side before"><h4>Now</h4><p>Sencha 450</p></div>
<div class="side after"><h4>After</h4><p>Sencha <b>495</b>, for shops 450</p></div>
</div><figcaption>One line of the menu. The large number is what the guest pays.</figcaption></figure>
<figure class="fig"><svg viewBox="0 0 640 190" role="img">
<defs><marker id="tip" viewBox="0 0 8 8" refX="7" refY="4" markerWidth="7" markerHeight="7" orient="auto"><path d="M0 0L8 4L0 8z" fill="var(--muted)"/></marker></defs>
<rect x="1" y="20" width="150" height="54" rx="8" fill="var(--sunk)" stroke="var(--line-strong)"/><text x="76" y="52" text-anchor="middle" fill="var(--text)">Net price</text>
<path d="M155 47H235" stroke="var(--muted)" fill="none" marker-end="url(#tip)"/>
<rect x="240" y="20" width="150" height="54" rx="8" fill="none" stroke="var(--c-design)" stroke-width="2"/><text x="315" y="52" text-anchor="middle" fill="var(--c-design)">Tax rate</text>
<path d="M394 47H474" stroke="var(--muted)" fill="none" marker-end="url(#tip)"/>
<rect x="479" y="20" width="150" height="54" rx="8" fill="none" stroke="var(--c-picked)" stroke-width="2"/><text x="554" y="52" text-anchor="middle" fill="var(--c-picked)">What is paid</text>
<text x="315" y="112" text-anchor="middle" fill="var(--c-build)">read once for each order</text>
<text x="315" y="140" text-anchor="middle" fill="var(--c-choice)">rounded to whole yen</text>
<text x="315" y="168" text-anchor="middle" fill="var(--c-problem)">never stored</text>
<text x="76" y="112" text-anchor="middle" fill="var(--strong)">as today</text>
</svg><figcaption>Follow one price from left to right.</figcaption></figure>

<h2>Decisions</h2>
<div class="scroll"><table><thead><tr><th>Where the price is made</th><th>Behavior</th><th>Remaining risk</th><th class="mark-h">Shops</th><th></th></tr></thead><tbody>
<tr><td class="k">On the page</td><td>Wrong after midnight</td><td>An old page stays open</td><td class="mark m-no"></td><td><span class="tag no">Dropped</span></td></tr>
<tr class="picked"><td class="k">With each order</td><td>Always today’s rate</td><td>None that we know of</td><td class="mark m-yes"></td><td><span class="tag yes">Adopted</span></td></tr>
</tbody></table></div>
<div class="note"><p>Shops are known by their login. Nothing new is asked of them.</p></div>

<h2>Out of scope</h2>
<ul><li>Receipts</li><li>Prices in other currencies</li></ul>
<div class="note n-amber"><p>Printed menus keep the old prices until spring.</p></div>

<h2>Test seams</h2>
<ol class="steps"><li><h3>Open the menu as a guest</h3><p>Sencha costs 495.</p></li><li><h3>Open it as a shop</h3><p>Both prices stand there, the net one small.</p></li></ol>
<p>The same rule serves other pages. It rounds with <code>Math.round</code>:</p>
<pre class="code">gross(450) // 495
gross(0)   // 0</pre>

<h2>Still undecided</h2>
<div class="note n-red"><p>Nobody knows yet which rate counts for tea that is taken home.</p></div>

<details class="refs"><summary>Names used on this page, and their names in the code</summary><div class="scroll"><table><tr><td class="k">The menu</td><td class="mono">src/menu.js</td></tr><tr><td class="k">The page</td><td class="mono">src/serve.js</td></tr></table></div></details>`,
  ja: `<h1>お客さまが払う金額をメニューに表示する</h1>
<p class="lede">茶房のメニューに出す、税込みと税抜きの価格の話</p>
<div class="tldr"><h2>結論</h2><p><b>メニューの価格はすべて税込みにし、お店向けには税抜きも残す。</b>レジは今のまま変えない。</p></div>

<h2>Problem</h2>
<p>メニューで見た金額と、レジで払う金額が違う。店員への質問の三つに一つは、この差についてのもの。</p>
<figure class="fig"><div class="bars">
<div class="row"><span>品書きの質問</span><span class="track"><span class="bar" style="width:50%"></span></span><span class="val">1日12件</span></div>
<div class="row"><span>税についての質問</span><span class="track"><span class="bar bad" style="width:100%"></span></span><span class="val">1日24件</span></div>
<div class="row"><span>お試し週間のあと</span><span class="track"><span class="bar good" style="width:8%"></span></span><span class="val">1日2件</span></div>
</div><figcaption>レジで受けた質問の数。お試し週間は新しい価格で出した。</figcaption></figure>
<figure class="fig"><div class="cells">${'<i class="on"></i>'.repeat(7)}${'<i class="ok"></i>'.repeat(4)}${'<i></i>'.repeat(13)}</div><figcaption>メニューのお茶。7つは今の価格が違い、4つは正しく、残りには価格がない。</figcaption></figure>

<h2>Solution</h2>
<figure class="fig"><div class="ba">
<div class="side before"><h4>いま</h4><p>煎茶 450円</p></div>
<div class="side after"><h4>変更後</h4><p>煎茶 <b>495円</b>（お店向け 450円）</p></div>
</div><figcaption>メニューの1行。大きい数字が、お客さまの払う金額。</figcaption></figure>
<figure class="fig"><svg viewBox="0 0 640 190" role="img">
<defs><marker id="tip" viewBox="0 0 8 8" refX="7" refY="4" markerWidth="7" markerHeight="7" orient="auto"><path d="M0 0L8 4L0 8z" fill="var(--muted)"/></marker></defs>
<rect x="1" y="20" width="150" height="54" rx="8" fill="var(--sunk)" stroke="var(--line-strong)"/><text x="76" y="52" text-anchor="middle" fill="var(--text)">税抜き価格</text>
<path d="M155 47H235" stroke="var(--muted)" fill="none" marker-end="url(#tip)"/>
<rect x="240" y="20" width="150" height="54" rx="8" fill="none" stroke="var(--c-design)" stroke-width="2"/><text x="315" y="52" text-anchor="middle" fill="var(--c-design)">税率</text>
<path d="M394 47H474" stroke="var(--muted)" fill="none" marker-end="url(#tip)"/>
<rect x="479" y="20" width="150" height="54" rx="8" fill="none" stroke="var(--c-picked)" stroke-width="2"/><text x="554" y="52" text-anchor="middle" fill="var(--c-picked)">払う金額</text>
<text x="315" y="112" text-anchor="middle" fill="var(--c-build)">注文ごとに一度だけ読む</text>
<text x="315" y="140" text-anchor="middle" fill="var(--c-choice)">1円単位に丸める</text>
<text x="315" y="168" text-anchor="middle" fill="var(--c-problem)">保存はしない</text>
<text x="76" y="112" text-anchor="middle" fill="var(--strong)">今のまま</text>
</svg><figcaption>1つの価格を左から右へたどる。</figcaption></figure>

<h2>決定事項</h2>
<div class="scroll"><table><thead><tr><th>価格を作る場所</th><th>挙動</th><th>残るリスク</th><th class="mark-h">お店向け</th><th></th></tr></thead><tbody>
<tr><td class="k">ページの上</td><td>日付が変わると違う</td><td>古いページが開いたまま残る</td><td class="mark m-no"></td><td><span class="tag no">見送り</span></td></tr>
<tr class="picked"><td class="k">注文のたび</td><td>いつもその日の税率</td><td>知る限りない</td><td class="mark m-yes"></td><td><span class="tag yes">採用</span></td></tr>
</tbody></table></div>
<div class="note"><p>お店かどうかはログインで分かる。新しく聞くことはない。</p></div>

<h2>やらないこと</h2>
<ul><li>レシート</li><li>ほかの通貨の価格</li></ul>
<div class="note n-amber"><p>印刷したメニューは、春まで古い価格のまま。</p></div>

<h2>テストの継ぎ目</h2>
<ol class="steps"><li><h3>お客さまとしてメニューを開く</h3><p>煎茶は495円と出る。</p></li><li><h3>お店として開く</h3><p>両方の価格が並び、税抜きは小さく出る。</p></li></ol>
<p>同じ決まりをほかのページでも使う。丸めるのは <code>Math.round</code>:</p>
<pre class="code">gross(450) // 495
gross(0)   // 0</pre>

<h2>まだ決まっていないこと</h2>
<div class="note n-red"><p>持ち帰りのお茶にどの税率を使うかは、まだ誰にも分からない。</p></div>

<details class="refs"><summary>このページでの呼び方と、コード上の名前</summary><div class="scroll"><table><tr><td class="k">メニュー</td><td class="mono">src/menu.js</td></tr><tr><td class="k">ページ</td><td class="mono">src/serve.js</td></tr></table></div></details>`,
}

/** The first words of the conversation. What was said last may only answer a question. */
const REQUEST = /^\[(?:Instruction|指示)\] (.+?)(?:[.。]|$)/m

/** @param {string} wish @param {boolean} ja */
const plainPage = (wish, ja) =>
  ja
    ? `<h1>${wish}</h1>
<p class="lede">会話で決まったことのまとめ</p>
<div class="tldr"><h2>結論</h2><p><b>頼まれたとおりに作り、すべてのお客さまに見せる。</b></p></div>
<h2>Problem</h2><p>今は店員に聞かないと分からない。</p>
<h2>Solution</h2><p>メニューを読めば分かるようにする。</p>
<h2>やらないこと</h2><ul><li>レジの変更</li></ul>`
    : `<h1>${wish}</h1>
<p class="lede">What the conversation has settled</p>
<div class="tldr"><h2>Bottom line</h2><p><b>It is built as asked, and every guest sees it.</b></p></div>
<h2>Problem</h2><p>Today guests have to ask the staff.</p>
<h2>Solution</h2><p>Whoever reads the menu knows.</p>
<h2>Out of scope</h2><ul><li>The till</li></ul>`

const PREVIOUS = ['# Your previous output\n', '# さきほどの出力\n']

/** @type {import('../prompts.mjs').KnownPrompt[]} */
export const PROMPTS = [
  {
    lines: ['Your job is to write a one-page **spec**', '**仕様書**を1枚書く係'],
    answer(prompt) {
      const ja = prompt.includes('**仕様書**を1枚書く係')
      const wish = REQUEST.exec(prompt)?.[1] ?? ''
      // The long page is about this.
      if (wish === '' || /menu|メニュー/i.test(wish)) return PAGES[ja ? 'ja' : 'en']
      return plainPage(wish.replaceAll('&', '&amp;').replaceAll('<', '&lt;'), ja)
    },
  },
  {
    // A rewrite, which changes nothing.
    lines: ['The piece you just wrote breaks', 'さきほど書いた読み物に'],
    answer(prompt) {
      const head = PREVIOUS.find(line => prompt.includes(line)) ?? ''
      return prompt.slice(prompt.lastIndexOf(head) + head.length)
    },
  },
]
