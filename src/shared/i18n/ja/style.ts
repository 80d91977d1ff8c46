const HEADINGS = { main: '本命', alt: '別案' }

export const style = {
  initial: [
    '# 文体の決めごと',
    '',
    '- 短く書く。相手の直近の投稿と同じか短く、長くても3〜4文。短い投稿への答えでも40字までは書いてよい',
    '- 内容は落とさない。削るのは前置き・繰り返し・念押し',
    '- 自然な言い回しにする。AI らしい定型（「〜させていただきます」の連発・箇条書きの多用・過剰なお礼）を避ける',
    '- 読んだ人が一度で分かる文にする。結論を先に書く',
    '- 敬語の度合いは相手に合わせる。気安い相手には軽く、客先・目上には丁寧に。丁寧にしても長くしない',
    '',
    '## 性格・口調',
    '',
    '（まだ書かれていません。本人が足す所です）',
  ].join('\n'),
  command: {
    shown: (path: string, custom: boolean) =>
      custom
        ? `Vantrel の文体の決めごと（${path}）:`
        : `Vantrel の文体の決めごと（まだ書き換えられていないので、Vantrel の最初の1枚。書くと ${path} に置かれる）:`,
    written: (path: string) =>
      `Vantrel の文体の決めごとを書き換えました（${path}）。次の返信案から、どのリポジトリのセッションでも効きます。`,
    emptyBody:
      "本文が空です。直した全文を標準入力で渡してください（例: vantrel style set <<'EOF' … EOF）。最初の1枚へ戻すには、人がファイルを消します。",
    unknownSub: (sub: string) =>
      `vantrel style ${sub} は知らない使い方です。使えるのは show と set（本文は標準入力）です。`,
    writeFailed: (reason: string) => `Vantrel の文体の決めごとを書けませんでした: ${reason}`,
  },
  page: {
    builtin: 'まだ書き換えていません。いま効いているのは Vantrel の最初の1枚です。',
    custom: 'あなたが書いた1枚が効いています。',
    howTo:
      '直すには、セッションの会話で「文体の決めごとに、語尾は軽めで絵文字は使わないと足して」のように頼みます。性格・口調もそうやって足せます。下のファイルを直接編集しても構いません（消すと最初の1枚へ戻ります）。',
    path: (path: string) => `置き場: ${path}`,
    loading: '読み込んでいます',
    unreadable: '文体の決めごとを読めませんでした。設定を開き直してください。',
  },
  compose: {
    // Sessions write these words themselves, and they are read back in every language: never
    // reword labels or headings. The material is written in the order of the labels.
    labels: {
      to: '宛先',
      want: '伝えたいこと',
      facts: '事実',
      latest: '相手の直近の投稿',
      note: '人のひとこと',
    },
    headings: HEADINGS,
    prompt: (m: { style: string; material: string; reply: boolean }) =>
      [
        'あなたは、ある人の名前で他人に送る文の案を書く係。会話も作業も知らない。下の材料と文体の決めごとだけから書く。',
        '',
        '# 文体の決めごと（必ず従う）',
        m.style,
        '',
        '# 出し方（必ず守る）',
        m.reply
          ? '- 1行目に、何に答える返信かを1行で書く'
          : '- 1行目に、何を伝える文かを1行で書く（返信ではなく、こちらから切り出す文）',
        '- 続けて「**本命**」の見出しの行と、その直後のコードブロックに本命の案を1つ。続けて「**別案**」の見出しの行と、その直後のコードブロックに、言い方か立場を変えた別案を1つ。この3つ以外は何も書かない',
        '- 案の中にコードブロックがあるときは、案をバッククォート4つの囲みに入れる',
        m.reply
          ? '- 各案は相手の直近の投稿と同じか短く（短い投稿への答えでも40字までは書いてよい）、長くても4文まで。箇条書きにしない'
          : '- 各案は長くても4文まで。箇条書きにしない',
        '- 内容は落とさず、言い回しで削る。確かめたい点が多いときは、まとめて1回で訊くか1点に絞る',
        '- 本人しか知らない事実や判断（日程・可否など）は作らず、〔ここに日程〕のような穴を残す。材料に無い結果や進み具合（「対応しました」など）を済んだことのように書かない',
        '- 「人のひとこと」は中身の指示として使う',
        '',
        '# 材料',
        m.material,
      ].join('\n'),
    retry: (draft: string, issues: string) =>
      [
        'さっきの案は、数えたら約束を超えていた:',
        issues,
        '',
        '同じ形（1行・**本命**・**別案**）で、内容を落とさずに言い回しで削って書き直す。前の案:',
        '',
        draft,
      ].join('\n'),
    which: HEADINGS,
    issue: {
      shape:
        '- 形が崩れている（1行・「本命」の見出しとコードブロック・「別案」の見出しとコードブロックが揃っていない）',
      sentences: (which: string, n: number) => `- ${which}が${n}文ある（4文まで）`,
      bullets: (which: string) => `- ${which}が箇条書きを使っている`,
      length: (which: string, chars: number, limit: number) =>
        `- ${which}が${chars}字ある（${limit}字まで。相手の直近の投稿より長くしない。短い投稿への答えでも40字までは書いてよい）`,
    },
    command: {
      header:
        '（Vantrel より）文体の決めごとに沿って書き、長さと形を数えた案です。下の3つ（1行・本命・別案）を、手を入れずにそのまま返答に出してください。',
      remaining: (issues: string) =>
        `（Vantrel より）書き直しても数えて残った点（そのまま出し、人に1行で伝える）:\n${issues}`,
      empty:
        "材料が空です。「# 伝えたいこと」か「# 相手の直近の投稿」の見出しで、標準入力に渡してください（例: vantrel compose <<'EOF' … EOF）。",
      noTarget:
        '「伝えたいこと」も「相手の直近の投稿」もありません。何に答えるか、何を伝えるかが分からないので書きません。人に何を送りたいかを訊いてください。',
      notAllowed:
        'vantrel compose は、人が直接話しかけるセッション（普通のセッションとチームのマネージャー）からだけ使えます。',
      failed: (reason: string) =>
        `Vantrel の書き手が案を書けませんでした: ${reason}。今まで通り vantrel style show を読み、自分で書いてください。`,
    },
    recheck: (issues: string) =>
      [
        '（Vantrel より）返答の案を数えたら、約束を超えていました:',
        issues,
        '同じ形（1行・**本命**・**別案**）で、内容を落とさずに言い回しで削って出し直してください（ほかの説明は足さない）。',
      ].join('\n'),
  },
}
