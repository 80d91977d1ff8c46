// The names in angle brackets are literal: claude fills them in.
const USAGE = `使い方（書くのは人がはっきり頼んだときだけ）:
  vantrel rule list                              このリポジトリのルールの一覧（名前と paths）
  vantrel rule show <名前>                       1件の中身
  vantrel rule set <名前> [--paths "<glob>"]...  ルールを書く（本文は標準入力。同じ名前は差し替え）
      [--no-review | --review]                   AI レビューでこのルールを確かめない／確かめる（省くと前のまま）
  vantrel rule rm <名前>                         ルールを消す
  vantrel rule review <名前> on|off              AI レビューで確かめるかを切り替える（本文は送り直さない）
  vantrel memory show                            このリポジトリの CLAUDE.md の中身
  vantrel memory add                             CLAUDE.md の末尾に1段落足す（本文は標準入力）
  vantrel memory set                             CLAUDE.md を丸ごと差し替える（本文は標準入力）
  vantrel memory clear                           CLAUDE.md を空にする
  vantrel instructions history [件数]            書き換えの履歴（版・時刻・何をしたか）
  vantrel instructions show <版>                 その版で何が変わったか（差分）
  vantrel instructions restore <版>              CLAUDE.md とルールをまとめてその版の状態へ戻す
プロダクトの前提は、いつも読まれるルール premise（vantrel rule show premise / rule set premise）。`

function reviewChoice(review: boolean): string {
  return review ? '確かめる' : '確かめない'
}

export const instructions = {
  premise: 'プロダクトの前提',
  premiseNote: 'いつも読まれ、AI レビューの設計の観点と検証役も照らし合わせる',
  premiseHeading:
    '# プロダクトの前提\n\nこのリポジトリのプロダクトの前提です。仕様も実装も、これに反する案を選ばない。',
  claudeMd: 'CLAUDE.md',
  rules: 'ルール',
  map: {
    label: '2つの器の違い',
    claudeMd: {
      what: '作業の手順。どの作業でも守る約束',
      when: 'いつも読まれる。AI レビューでは確かめない',
    },
    rules: {
      what: '決まり。一部のファイルだけの約束にもできる',
      when: 'paths のファイルを読んだときだけ（paths が無ければいつも）。AI レビューで確かめる',
    },
    how: '書き換えは会話で claude に頼みます（「これをルールに残して」「CLAUDE.md のこの行を消して」「指示書を整理して」「さっきの変更を戻して」）。claude が自分から書くことはなく、書いた分は下の履歴に1件ずつ残ります',
  },
  count: (n: number) => `${n}件`,
  chars: (n: number) => `${n.toLocaleString('ja-JP')}字`,
  noClaudeMd: 'Vantrel が持つ CLAUDE.md はまだ空です',
  noRules: 'ルールはまだありません',
  alwaysRead: 'いつも読む',
  noReview: 'レビューで確かめない',
  history: '履歴',
  historyNote:
    '1回書くごとに1件。押すと差分を読めます。戻すときは会話で「<版> に戻して」と頼みます',
  noHistory: 'まだ履歴はありません',
  diffFailed: '差分を読めませんでした',
  alsoApplies:
    'これらに加えて、リポジトリ自身の CLAUDE.md と .claude/rules、個人の ~/.claude の設定も効きます',
  noOrigin:
    'このリポジトリは origin（GitHub の owner/repo）を引けないので、CLAUDE.md とルールを効かせられません',
  blocked: (box: string) =>
    `${box} に手で置いた CLAUDE.md か .claude/rules があるので、この作業場所には効かせていません（片付けると次の起動から効きます）`,
  log: {
    baseline: '履歴を取り始めた時点',
    premiseMoved: 'プロダクトの前提を前提のルールへ移した',
    proposalsImported: (n: number) => `保留していた前提への提案${n}件を前提のルールへ取り込んだ`,
    organized: '移行で自動で整理した',
    memoryAdded: 'CLAUDE.md に足した',
    memorySet: 'CLAUDE.md を差し替えた',
    memoryCleared: 'CLAUDE.md を空にした',
    ruleAdded: (name: string) => `ルール「${name}」を足した`,
    ruleReplaced: (name: string) => `ルール「${name}」を差し替えた`,
    ruleRemoved: (name: string) => `ルール「${name}」を消した`,
    ruleReview: (name: string, review: boolean) =>
      `ルール「${name}」を AI レビューで${reviewChoice(review)}ようにした`,
    restored: (rev: string) => `版 ${rev} の状態へ戻した`,
  },
  outside: '外で書き換えられた分',
  organizeFailed: (key: string, reason: string) =>
    `${key} の CLAUDE.md とルールを自動で整理できなかったので、そのままにしました（${reason}）。会話で「指示書を整理して」と頼めば整理できます`,
  organizeStateFailed: (reason: string) =>
    `指示書の自動整理の控えを書けないので、整理を止めました（${reason}）。会話で「指示書を整理して」と頼めば整理できます`,
  organizeCrashed: (reason: string) =>
    `指示書の自動整理が途中で失敗しました（${reason}）。会話で「指示書を整理して」と頼めば整理できます`,
  organizeRaced: '整理している間に書き換えられました',
  organizeBad: {
    noJson: 'JSON がありません',
    badJson: 'JSON を読めません',
    shape: 'JSON の形が違います',
    badName: (name: string) => `ルールの名前が使えません: ${name}`,
    premise: '前提のルールを書き換えようとしました',
    duplicate: (name: string) => `ルールの名前が重なっています: ${name}`,
    emptyBody: (name: string) => `ルール ${name} の本文が空です`,
    empty: '整理の結果が空でした',
  },
  upgradeFailed: (key: string, reason: string) =>
    `${key} のプロダクトの前提を前提のルールへ移せませんでした（${reason}）。次の起動で移し直します`,
  badName: (name: string) => `ルールの名前「${name}」は使えません（英小文字・数字・ハイフンだけ）`,
  reservedName: (name: string) =>
    `「${name}」は Vantrel が使う名前なので、ルールの名前にはできません`,
  premiseNoPaths: '前提のルール（premise）はいつも読まれるルールなので、paths は付けられません',
  premiseNoReview:
    '前提のルール（premise）は AI レビューの設計の観点と検証役がいつも読むので、切り替えられません',
  saveFailed: (reason: string) => `CLAUDE.md とルールを書けませんでした（${reason}）`,
  syncFailed: (box: string, reason: string) =>
    `${box} へ CLAUDE.md とルールを写せませんでした（${reason}）。セッションはそのまま起動します`,
  migrateFailed: (key: string, reason: string) =>
    `${key} の運用ルールを CLAUDE.md へ移せませんでした（${reason}）。次の起動で移し直します`,
  cmd: {
    usage: USAGE,
    unknown: (verb: string, sub: string) => `vantrel ${verb} ${sub} という使い方はありません。`,
    noName: 'ルールの名前を渡してください（vantrel rule list で確かめられます）。',
    noRule: (name: string) =>
      `ルール「${name}」はありません（vantrel rule list で確かめられます）。`,
    emptyStdin:
      '本文が空です。標準入力で渡してください（例: echo "…" | vantrel rule set <名前>）。',
    reviewArg: 'on か off を渡してください（例: vantrel rule review api off）。',
    listEmpty: 'このリポジトリの Vantrel の指示書に、ルールはまだありません。',
    listRow: (name: string, paths: string[], skipReview = false, premise = false) => {
      const scope = paths.length === 0 ? '（いつも読まれる）' : paths.join(' ')
      const review = skipReview ? '  （レビューで確かめない）' : ''
      return `  ${name}  ${premise ? '（プロダクトの前提。いつも読まれる）' : scope}${review}`
    },
    memoryEmpty: 'このリポジトリの Vantrel の指示書の CLAUDE.md はまだ空です。',
    ruleSaved: (name: string, paths: string[]) =>
      paths.length === 0
        ? `Vantrel の指示書にルール「${name}」を保存しました。いつも読まれるルールなので、次のセッションから効きます（このセッションでは、いま書いた内容に従ってください）。`
        : `Vantrel の指示書にルール「${name}」を保存しました（paths: ${paths.join(' ')}）。このセッションでも、次に該当するファイルを読んだときから効きます。`,
    premiseSaved:
      'Vantrel の指示書にプロダクトの前提（ルール premise）を保存しました。次のセッションから効きます（このセッションでは、いま書いた内容に従ってください）。',
    ruleRemoved: (name: string) => `Vantrel の指示書からルール「${name}」を消しました。`,
    reviewSet: (name: string, review: boolean) =>
      `Vantrel の指示書のルール「${name}」を AI レビューで${reviewChoice(review)}ようにしました。`,
    memoryAdded:
      'Vantrel の指示書の CLAUDE.md に足しました。次のセッションから効きます（このセッションでは、いま書いた内容に従ってください）。',
    memorySet:
      'Vantrel の指示書の CLAUDE.md を差し替えました。次のセッションから効きます（このセッションでは、いま書いた内容に従ってください）。',
    memoryCleared: 'Vantrel の指示書の CLAUDE.md を空にしました。',
    historyEmpty: 'Vantrel の指示書の履歴はまだありません。',
    historyRow: (e: { rev: string; at: number; message: string }) =>
      `  ${e.rev}  ${new Date(e.at).toLocaleString('ja-JP')}  ${e.message}`,
    noRev: '版を渡してください（vantrel instructions history で確かめられます）。',
    unknownRev: (rev: string) =>
      `版「${rev}」はありません（vantrel instructions history で確かめられます）。`,
    emptyDiff: 'この版では中身が変わっていません。',
    restored: (rev: string) =>
      `Vantrel の指示書を版 ${rev} の状態へ戻しました（戻したことも履歴の1件になり、さらに戻せます）。次のセッションから効きます。`,
    restoreSame: (rev: string) => `いまの中身は版 ${rev} と同じなので、何も変えていません。`,
  },
}
