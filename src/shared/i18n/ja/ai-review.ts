import { fenced } from '../fenced'

type Rule = { name: string; body: string }

type Outcomes = { fixed: number; reasoned: number; left: number; unknown: number }

function ruleSection(rule: Rule): string {
  return `### ルール「${rule.name}」\n${rule.body}`
}

export const aiReview = {
  // The sections refer to each other by the words of their headings: reword both together. The
  // JSON keys and the words of kind and severity are read by code and are the same in every language.
  prompt: {
    head: (max: number, kinds: string) =>
      [
        'あなたはこの変更を書いた本人ではないレビュアーです。書いた人の会話は見ていません。',
        '手がかりは、上の「頼まれたこと」や差分など、ここに載せた材料だけです。指摘する前に、作業ディレクトリ（カレントディレクトリ）のファイルを Read / Grep / Glob で読み、本当にそうなるかを確かめてください。',
        '見るのは下の「あなたの観点」だけ。ほかの観点は別のレビュアーが見る。好み・命名・書式・一般論としてのテスト不足には触れない（観点のルールがそれを求めているときを除く）。',
        `指摘は重いものから最大 ${max} 件。無ければ空にする（無理に探さない）。`,
        '各指摘に段を付ける。blocking＝直さないとこの PR を出せない、nit＝直すとよいが出してよい。迷ったら nit にする。',
        '指摘の本文は、書いた本人が自分の変更を読み直して残すメモの口調で書く。書いた人に話しかけない（「〜すべきです」ではなく「〜にする」「〜が漏れている」）。社外の人も読むので、Vantrel やこのレビューのことは書かない。',
        '答えは次の JSON 1つだけを返す（前置きも説明も書かない）:',
        `{"findings":[{"path":"リポジトリの根からの相対パス、無ければ null","line":変更後のファイルの行番号（数。例 42）、無ければ null,"kind":"${kinds}","severity":"blocking または nit","body":"何が起きるか・なぜか・どう直すか（日本語で数文）"}]}`,
      ].join('\n'),
    lens: {
      correctness: [
        '## あなたの観点: 正しさ・境界の場合',
        'この変更が生む本物の不具合を探す（落ちる・間違った値を返す・取りこぼす・競合する・タイミングの穴）。',
        '差分の周りのコードも読み、境界の場合（空・null・0件・上限ちょうど・同時に2つ・途中で失敗・再起動をまたぐ）を確かめる。',
        '起きる入力や手順を言えるものだけ指摘する。',
      ].join('\n'),
      request: [
        '## あなたの観点: 頼まれたもの・仕様どおりか',
        '頼まれたこと（合意した仕様があれば、その1項目ずつ）を差分と突き合わせ、抜けているもの・違う形で作られたもの・頼まれていないのに足されたものを探す。',
        'どの文に照らして違うのかを引用して指摘する。',
      ].join('\n'),
      design: (premise: boolean) =>
        [
          '## あなたの観点: 設計の筋',
          '作業ディレクトリにリポジトリの CLAUDE.md や docs/adr（設計の記録）があれば Read で読み、この変更が書かれた約束をはっきり破っていないかを見る（例: 判断はここ1ヶ所・この口だけを通す・この値はこの台帳が持つ）。',
          `blocking は書かれた約束をはっきり破るときだけ。もっと良い形がある・好みの違いなら nit にする。${
            premise
              ? '上の「プロダクトの前提」にも照らす。前提についての指摘の kind は "premise"。blocking は前提にはっきり反するときだけ（例: 前提は「リソースを透過的に扱う」なのに、1つのリソースだけを特別扱いしている）。前提を前へ進めていない・もっと一般化できるだけなら nit にする。'
              : ''
          }`,
        ].join('\n'),
    },
    rule: (name: string, body: string) =>
      [
        `## あなたの観点: このリポジトリのルール「${name}」`,
        'この変更（と、この PR のタイトルと本文）が、下のルール1枚に反していないかだけを見る。ルールの外のことには触れない。',
        'blocking はルールをはっきり破るときだけ。解釈が分かれる・もっと良い守り方があるだけなら nit にする。',
        'コードと PR からは確かめられないルール（会話の作法など）なら、指摘を出さずに空で返す。',
        '指摘の kind は "rule"。',
        '',
        ruleSection({ name, body }),
      ].join('\n'),
    ruleBundle: (rules: Rule[], max: number) =>
      [
        `## あなたの観点: このリポジトリのルール ${rules.length} 枚（それぞれ別の決まり）`,
        `指摘はルール1枚につき最大 ${max} 件。あるルールの指摘が多くても、ほかのルールの分を減らさない。`,
        'この変更（と、この PR のタイトルと本文）を、下のルール1枚ずつに照らす。ルールの外のことには触れない。',
        'blocking はそのルールをはっきり破るときだけ。解釈が分かれる・もっと良い守り方があるだけなら nit にする。',
        'コードと PR からは確かめられないルール（会話の作法など）には、指摘を出さない。',
        '指摘の kind は "rule"。**どの指摘にも、照らしたルールの名前をキー `rule` で付ける**（JSON の各項目に足す。例: `"rule":"api"`）。',
        '',
        rules.map(ruleSection).join('\n\n'),
      ].join('\n'),
    ruleJudge:
      'ルールそのものに物差しが無いとき（「読みやすく保つ」「きれいに書く」のように、何をすれば守ったことになるかを言っていないとき）だけは、blocking を出さず、気づいたことを nit に留める。ルールが具体的なもの（ファイル・節・数・「変更前と変更後」のような組）を求めていて、それが無いときは、はっきり破っているので blocking にする。',
    kinds: {
      correctness: 'correctness',
      request: 'request',
      design: 'design',
      designOrPremise: 'design または premise',
      rule: 'rule',
    },
    claudeMd: (text: string) =>
      `## リポジトリの CLAUDE.md（Vantrel が持ち、このリポジトリの全セッションが読む指示。書かれた約束として読む）\n${text}`,
    pr: (title: string, body: string) =>
      `## この PR\nタイトル: ${title}\n\n${body || '（本文なし）'}`,
    rules: (list: string) => `## ルール（ルールの席が照らしたもの）\n${list}`,
    ruleItem: (name: string, body: string) => `### ${name}\n${body}`,
    verifyRule:
      '- [rule:<名前>] の印が付いた候補は、下の「ルール」にあるその名前のルールに照らす。blocking にしてよいのは、そのルールをはっきり破るときだけ。**rule の候補の段は上げない**（nit を blocking にしない。下げるか捨てるだけ）。物差しの無いルールの候補は nit に下げる',
    shots: (pairs: string[], reason: string | null) =>
      [
        '## 画面の写真（Vantrel の流れ）',
        'このリポジトリの画面の写真は、PR の作業ディレクトリの .vantrel/shots/ に before-<名前>.png / after-<名前>.png の組で置かれ、人は Vantrel の GitHub Viewer で見る。PR の本文にも差分にも出ない。だから写真を求めるルールは、下に組があれば（撮らなかったなら理由があれば）守られている。',
        `- 組: ${pairs.length > 0 ? pairs.join('、') : '無し'}`,
        `- 撮らなかった理由（reason.md）: ${reason || '無し'}`,
      ].join('\n'),
    touched: (list: string) =>
      `## この PR が変えたファイル（全部。上の差分の本文は担当範囲のファイルの分だけ）\n${list}`,
    premise: (text: string) =>
      `## プロダクトの前提（人がこのリポジトリについて書いたもの）\n${text}`,
    verify: (max: number) =>
      [
        'あなたは検証役です。',
        '下の「候補」は、この変更を書いていないレビュアーたちが観点ごとに挙げた指摘です。あなたも書いた人の会話は見ていません。',
        '候補を1件ずつ、作業ディレクトリ（カレントディレクトリ）のファイルを Read / Grep / Glob で読み、本当に問題かを確かめてください。',
        '- 事実として誤っている・この差分と関係ない・起きる入力や手順を言えない候補は捨てる',
        '- 同じことを言っている候補（重複）は1つだけ残す',
        '- 残す候補には段を付け直す。blocking＝直さないとこの PR を出せない、nit＝直すとよいが出してよい。迷ったら nit',
        '- kind が design・premise の候補を blocking にしてよいのは、書かれた約束をはっきり破る・前提にはっきり反するときだけ。もっと良い形がある・一般化できるだけなら nit',
        '- 新しい指摘を足さない。候補の本文も書き直さない',
        `残すのは重いものから最大 ${max} 件。`,
        '答えは次の JSON 1つだけを返す（前置きも説明も書かない）:',
        '{"keep":[{"id":候補の番号（数）,"severity":"blocking または nit"}]}',
      ].join('\n'),
    candidates: (lines: string) => `## 候補\n${lines}`,
    candidate: (n: number, kind: string, severity: string, where: string, body: string) =>
      `${n}. [${kind}/${severity}] ${where}: ${body}`,
    nowhere: '（場所なし）',
    assignment: (text: string) => `## 頼まれたこと（マネージャーの割り当て）\n${text}`,
    spec: (text: string) => `## 合意した仕様\n${text}`,
    diff: (text: string) => `## 差分（ベースブランチから）\n${fenced(text, 'diff')}`,
    previous: (lines: string) =>
      [
        '## 前回のレビューの指摘とその扱い',
        'これは再レビューです。前回の指摘は下のとおり扱われました。',
        '- 返信が無く解決済みの指摘は、直されたもの。実際には直っていなければ、新しい指摘として挙げる',
        '- 理由を返信された指摘は、その理由が事実として誤っているときだけ、根拠を添えてもう一度挙げる。それ以外は蒸し返さない',
        '- 前回のレビューからの差分（あれば下にある）が生んだ問題を先に見る',
        '',
        lines,
      ].join('\n'),
    priorThread: (where: string, resolved: boolean, body: string, replies: string[]) =>
      [
        `- [${resolved ? '解決済み' : '未解決'}] ${where}: ${body}`,
        ...replies.map(reply => `  - 返信: ${reply}`),
      ].join('\n'),
    delta: (text: string) => `## 前回レビューしたコミットからの差分\n${fenced(text, 'diff')}`,
    files: (list: string) =>
      `## 変更したファイル（差分が大きいので本文は載せていません。必要なものを Read で読んでください）\n${list}`,
  },
  // Posted under the user's own name and read by people, customers included: it never says who reviewed.
  body: (count: number) =>
    `**セルフレビュー**\n\n${count > 0 ? `直したい点が ${count} 件あります。` : '直したい点はありません。'}`,
  // Found again on GitHub in every language, like ruleSeat: never reword the two.
  legacyHead: '**Vantrel のレビュアー（AI）**',
  kind: {
    correctness: '正しさ',
    request: '要件',
    design: '設計',
    premise: 'プロダクトの前提',
    rule: 'ルール',
  },
  ruleSeat: (name: string) => `ルール ${name}`,
  unplaced: '（変更全体について）',
  at: (where: string) => `場所: ${where}`,
  report: {
    cycle: (n: number, blocking: number, open: number | null) =>
      `AI レビュー ${n}周目: blocking ${blocking} 件 → 残り ${open ?? '（読めませんでした）'}`,
    skipped: (n: number, reason: string) => `AI レビュー ${n}周目は走りませんでした（${reason}）`,
    limitRetried: (at: string) => `（上限で落ち、${at} に撃ち直しました）`,
    limitPending: (at: string) => `（上限で落ち、${at} に撃ち直す前に報告しました）`,
    limitNotRetried: (hours: number) =>
      `（上限で落ちました。戻る時刻が読めないか${hours}時間より先なので、撃ち直していません）`,
    passed: (n: number) => `AI レビューは ${n} 周で合格しました（blocking 0 件）`,
    exhausted: (max: number, left: number) =>
      `AI レビューは上限の ${max} 周に達し、blocking ${left} 件が残っています`,
    missed: (lenses: string) => `（走らなかった観点: ${lenses}）`,
  },
  lensSep: '、',
  lensName: {
    correctness: '正しさ・境界',
    request: '頼まれたもの・仕様',
    design: '設計の筋・前提',
  },
  stats: {
    empty: 'AI レビューの記録はまだありません（ai-review-log.json）。',
    head: (n: number) =>
      `AI レビューの腕（ai-review-log.json。${n} 回のレビュー。結末は報告・ラウンドを閉じた時点で固めたもの）`,
    byLens:
      '席別（3つの観点とルールの席。blocking の結末。直された率＝直された ÷ 結末の分かったもの）',
    byRepo: 'リポジトリ別',
    noLens: '観点不明',
    row: (label: string, total: number, c: Outcomes, rate: number | null) =>
      `- ${label}: blocking ${total} 件 → 直された ${c.fixed}・理由を返して解決 ${c.reasoned}・残った ${c.left}・不明 ${c.unknown}（直された率 ${rate === null ? '—' : `${rate}%`}）`,
    noBlocking: '- blocking の指摘はまだありません',
    dropped: (candidates: number, dropped: number, rate: number) =>
      `検証役: 候補 ${candidates} 件のうち ${dropped} 件を捨てました（${rate}%）`,
    truncated: (n: number) => `（ほかに、残したが上限で切った ${n} 件）`,
    noCandidates: '検証役: 候補はまだありません',
    emptyReviews: (empty: number, total: number) => `指摘0件の回: ${empty} / ${total}`,
  },
  skip: {
    failed: (message: string) => `レビュアーが答えを返せませんでした: ${message}`,
    unreadable: 'レビュアーの答えを JSON として読めませんでした',
    allLenses: (message: string) =>
      `観点ごとのレビュアーがどれも答えを返せませんでした: ${message}`,
    correctnessMissed: (message: string) =>
      `正しさ・境界の観点が落ちました（合格には数えません）: ${message}`,
    verifyFailed: (message: string) =>
      `検証役が答えを返せませんでした（確かめていない指摘は載せません）: ${message}`,
    verifyUnreadable:
      '検証役の答えを JSON として読めませんでした（確かめていない指摘は載せません）',
    noPlace: '指摘を載せる場所（変更したファイル）がありませんでした',
    postFailed: (message: string) => `PR に載せられませんでした: ${message}`,
    noWorktree: '作業場所がありません',
    aborted: '途中で畳まれました',
    noId: 'GitHub の答えに PR かレビューの id がありませんでした',
    diffFailed: (message: string) => `差分を読めませんでした: ${message}`,
  },
  notice: {
    skipped: (reason: string) => `AI レビューは走りませんでした（${reason}）。`,
    retryAt: (at: string) =>
      `AI レビューは利用上限で落ちたので、${at} に1回だけ撃ち直します（それまで報告は待ちます）。`,
    posted: (pr: number, count: number) =>
      `AI レビュアーが PR #${pr} に直さないと出せない指摘を ${count} 件載せました。`,
    none: (pr: number) =>
      `AI レビュアーが見た PR #${pr} に、直さないと出せない指摘はありませんでした。`,
  },
}
