import { GENERAL_TERMS } from './prompt/shared-sentences'

/** How long a page's parts may grow, in characters and columns; the page check uses the same. */
export type ReadabilityLimits = { paragraph: number; columns: number; cell: number }

export const catchup = {
  noTools:
    'あなたはツールを一切使えない。ファイルもリポジトリも読まない。ツール呼び出しを書かず、以下のテキストだけを材料にして、指定された出力そのものを返す。',
  clipped: '…（略）',
  entry: { assistant: '[AI]', user: '[指示]', tool: '[ツール]' },
  unknown: '(不明)',
  cardSummary: (request: string, entries: string) => [
    'あなたはAIコーディングセッションの状況を要約する係。以下のセッション記録から、次のJSONだけを出力する。JSON以外の文字を一切出さない。',
    '{"checklist": [{"label": "工程名(10字以内)", "done": true|false}] (依頼に対する工程を2〜6個)}',
    '',
    `# ユーザーの依頼\n${request}`,
    '',
    `# セッション記録(新しいものが下)\n${entries}`,
  ],
  diffTableHead: ['| ファイル | 種別 | 追加 | 削除 |', '| --- | --- | --- | --- |'],
  diffDropped: (n: number) => `（残り ${n} ファイルは長すぎるため一覧のみ）`,
  diffTableTitle: '#### 変更ファイルの一覧（追加・削除の数値はこの表が正）',
  diffBodyTitle: '#### 差分の本文（ロックファイル・生成物は省いてある）',
  readabilityRules: (l: ReadabilityLimits) => [
    '読みやすさの規約（最優先）:',
    `- 1つの段落（<p>）は${l.paragraph}字以内。超えるなら文を削って縮めるのではなく、表・番号リスト・小見出しへ形ごと移して割る`,
    '- 節を書く前に、図・表・番号リスト・地の文のどれがいちばん伝わるかを決める。図か表を置いたら、その前後の地の文は1〜2文に留める',
    '- 案の比較は、比べた観点（挙動・影響の広さ・残るリスクなど）を列にした表で書く。選んだ案の行にだけ class="picked" を付ける（1つの表に1行）',
    '- 挙動の変化は、前後を並べた表で書く（場面 | 以前 | いま）。実装の言葉ではなく、見て分かる振る舞いの言葉で書く',
    '- 読み手に目で確かめてほしいことは <ol class="steps"> に書く。1項目に、する操作1つと、それで見えるはずの結果',
    `- 表は10行・${l.columns}列まで。セルは${l.cell}字以内。全件の列挙は判断の材料にならないので、多いものは束ねて要約する`,
    '- はい・いいえだけの列は、見出しを <th class="mark-h">、セルを <td class="mark m-yes"> か <td class="mark m-no"> にする。幅を取らないので、1つの表に3つまで置いてよい（列の上限には数える）',
    '- 1つの図・表で言うことは1つ。地の文をなぞるだけの図は置かない',
  ],
  figureRules: [
    '図（インライン SVG と CSS だけで作る。外部ファイル・CDN・Web フォントは読み込めない）:',
    '- 量の差（時間・件数・回数）は横棒にする。**数字が2つ以上並んだら、まずこれを疑う**',
    '  <div class="bars"><div class="row"><span>ラベル</span><span class="track"><span class="bar" style="width:63%"></span></span><span class="val">780px</span></div>…</div>',
    '- 棒の幅は最大値に対する割合（%）。色は bar に足す class で選ぶ（無印は灰、bad は赤、good は緑）。良し悪しの無い量には色を付けない',
    '- 影響の広さは、1件を1マスにした升目で見せる（on は赤、ok は緑、無印は灰）',
    '  <div class="cells"><i class="on"></i><i></i>…</div>',
    '- 形の変化は、前後を2列に並べて見せる',
    '  <div class="ba"><div class="side before"><h4>いま</h4>…</div><div class="side after"><h4>変更後</h4>…</div></div>',
    '- 時間の流れ・割り込み・競合・繰り返し・分岐は、インラインの <svg> で描く。大きさは viewBox で決め、width は書かない',
    '- 図はどれも <figure class="fig"> で包み、どこを見ればよいかを <figcaption> に1行で書く',
    '- 図の中の言葉も論理名で書く。ただし、このプロジェクトの外でも通じる固有名はそのまま書く',
  ],
  colorRules: [
    '色（CSS 変数で書く。16進の色コードを書かない。SVG の fill / stroke でも同じ変数を使う）:',
    '- 意味を持つ色は5つ: var(--c-problem) 問題・原因・失敗 / var(--c-choice) 検討・注意・代償 / var(--c-design) 設計・データの形 / var(--c-build) 実装・行動 / var(--c-picked) 解決・採用',
    '- 意味を持たない色: var(--text) 地の文 / var(--muted) 補足 / var(--strong) 強調 / var(--line-strong) 罫線 / var(--sunk) 沈んだ面',
    '- 色を付けるのは、その1か所が意味を持つ文字・線・図の部品だけ。見出し・背景・飾りには付けない',
    '- 地の文と図で、同じ色は同じ意味にする。問題でないものを赤（--c-problem）にしない',
    '- この5色に色を足さない',
  ],
  parts: (l: ReadabilityLimits) =>
    [
      '使えるパーツ（class を発明しない。これ以外の見た目が要ると思ったら、たいてい構成を間違えている）:',
      '<h1>題</h1>',
      '<p class="lede">1行で何の話かを説明する</p>',
      '<div class="tldr"><h2>結論</h2><p><b>結論を1文で。</b>補足を1〜2文。</p></div>',
      '<h2>題材の言葉で書いた見出し</h2>',
      `<p>地の文（${l.paragraph}字以内）</p>`,
      '<div class="note">…</div> 囲み。問題なら class="note n-red"、注意なら class="note n-amber"、ほかは class="note"。1つの節に1つまで',
      '<div class="scroll"><table>…</table></div> 表は必ず scroll で包む',
      '表の中: <td class="k">行の見出し</td> / <tr class="picked">採用案の行</tr> / <span class="tag yes">採用</span> / <span class="tag no">見送り</span>',
      '<ol class="steps"><li><h3>やること</h3><p>なぜ・何に気をつけるか</p></li></ol>',
      '<figure class="fig">…図…<figcaption>読み方を1行</figcaption></figure>',
      '<pre class="code">コード</pre> 文中の識別子は <code>useRef</code>',
      '<details class="refs"><summary>このページでの呼び方と、コード上の名前</summary><div class="scroll"><table>…<td class="mono">path/to/file.ts</td>…</table></div></details>',
    ].join('\n'),
  writingRules: [
    '書きっぷりの規約:',
    '- 用語を出す前に、その用語が指す現象を書く',
    '- このプロジェクトの中でしか通じない名前（ファイルパス・関数名・テーブル名・クラス名）は、地の文にも表にも書かない。意味の分かる呼び名で書き、呼び名とコード上の名前の対応表を <details class="refs"> に置く',
    `- ${GENERAL_TERMS}（上の「用語を出す前に、その用語が指す現象を書く」は、用語を消す決まりではなく現象を添える決まり）`,
    '- このプロジェクトの外でも通じる名前（ライブラリ・API・言語の機能・コマンド）は、<code> に入れて正確に書く',
    '- 追加・削除の行数は、材料の「変更ファイルの一覧」の表から写す。差分から数え直さない',
    '- 読んで確かめられないことは書かない。推測を事実のように書かない',
    '- 全部を書こうとしない。読み手が決めるのに要ることだけを書く',
  ],
  toolRules: [
    'ツール:',
    '- 作業ディレクトリは、この変更が入った作業ツリー。Read / Grep / Glob が使える',
    '- 差分に写っていない前提（呼び出し元・型の定義・既にある仕組み）は、読んで確かめてから書く',
    '- 材料の差分は少し前の写し。作業ツリーと食い違ったら、作業ツリーが正しい',
    '- 何も変更できない。読むだけ',
  ],
  noNarration: 'ツール呼び出しの実況も書かない。',
  htmlOnly: [
    '**出力は HTML の本文だけ。** <html> / <head> / <body> / <style> / <script> は書かない（骨格と CSS は受け手が持っている）。',
    'コードフェンスで囲まず、前置きの挨拶も書かず、<h1> から始まる本文そのものを返す。',
  ],
  request: (request: string) => `# ユーザーの依頼\n${request}`,
  readerTitle: (reader: string) => `# 読み手\n${reader}`,
  specReader:
    'この会話を進めてきた本人で、これから作るものを承認するかどうかをこのページで決める。承認すると、このページがそのまま親 issue の本文になり、実装は誰にも聞き返さずにひとりで進む。だから読み手が知りたいのは経緯ではなく、**何を作り、何を作らないと約束するのか**。曖昧なまま承認できてしまう所を残さない。',
  specSections: [
    '- <h2> Problem —— いま何が困っているか（現象の言葉で。解決策を書かない）',
    '- <h2> Solution —— 何を作るか（利用者から見て何がどう変わるか）',
    '- <h2> 決定事項 —— 迷った所をどちらに決めたか（捨てた案と理由。表で）',
    '- <h2> やらないこと —— 今回の範囲の外（書かないと実装が勝手に広げる）',
    '- <h2> テストの継ぎ目 —— 完成をどこから確かめるか（外から呼ぶ入口と、そこで確かめる振る舞い。会話で合意したものだけ。決まっていなければ「まだ決まっていないこと」へ）',
    '- <h2> まだ決まっていないこと —— 在るときだけ立てる（無いなら立てない）',
  ],
  specRole:
    'あなたは、これから作るものの**仕様書**を1枚書く係。人はこれを読んで承認し、承認された内容がそのまま実装の契約になる。',
  specShape: [
    '# 出力の形',
    '必ず、<h1> の題（作るものの名前。何をするものかを「〜する」で終わる1文で）、1行の <p class="lede">、結論の <div class="tldr"> から始める。',
    'その後ろは次の節を**この順で**並べる。',
  ],
  specCautions: [
    '**この会話でまだ決まっていないことを、決まったことのように書かない。**',
    '決まっていないことは「まだ決まっていないこと」に書く。どうするかは、承認する人が後で決める。',
    '**実装の手順書にしない**。どのファイルをどう変えるかではなく、何が成り立てば完成なのかを書く。',
  ],
  specMaterial: (body: string) => `# この会話で出た材料（差分と経緯）\n${body}`,
  retryHead: [
    'さきほど書いた読み物に、読みやすさの規約からの外れがあった。**同じ内容のまま**、外れだけを直して全文を返す。',
    '出力は HTML の本文だけ。コードフェンスも前置きも書かない。ツールは使わない。',
  ],
  retryIssues: '# 直すこと（すべて直す）',
  retryHints: '# ついでに見直すこと（題材に無ければ無視してよい）',
  retryPrevious: '# さきほどの出力',
  check: {
    longParagraph: (length: number, limit: number, quote: string) =>
      `段落が${length}字ある（上限${limit}字）。文を削るのではなく、表・番号リスト・小見出しへ形ごと移して割ること: 「${quote}」`,
    moreLongParagraphs: (n: number) => `ほかにも上限を超える段落が${n}件ある。すべて割ること`,
    paths: (shown: string, more: number) =>
      `ファイルパスが地の文や表に出ている（${shown}${more > 0 ? ` ほか${more}件` : ''}）。本文では意味の分かる日本語で呼び、物理名は「どこから読むか」の対応表（class="refs"）だけに置くこと`,
    wideTable: (columns: number, limit: number) =>
      `表が${columns}列ある（上限${limit}列）。軸を絞るか、表を2つに割ること`,
    longCell: (longest: number, limit: number, quote: string) =>
      `表のセルが長すぎる（最長${longest}字・上限${limit}字）: 「${quote}」。表に入れるべき情報ではないので本文か注記へ逃がすこと`,
    noFigure:
      '図が1枚も無い。時間の流れ・競合・数量の差・前後の形の変化が題材にあれば、地の文ではなく図で示すこと',
    camelCase: (shown: string) =>
      `地の文に識別子らしい語がある（${shown}）。ライブラリ名・API・言語機能なら正確なまま残してよい。このプロジェクトの中だけの名前なら日本語に置き換えること`,
  },
}
