export const spec = {
  plainSlot: '（素の手順）',

  // `specContract`, `specContractPast` and `policyMark` are searched for in recorded
  // conversations. To reword the contract, first append the wording in use to the end of
  // `specContractPast`; nothing in that list is ever changed or removed.
  specContract:
    '**契約**: 仕様の合意に達したらそこで止まる。実装・コミット・PR には入らない。仕様が固まったことを最後の返答で伝えてターンを閉じる。そのあとホストが仕様書を1枚作り、承認されたら実装の指示を送る。',
  specContractPast: [
    '**契約**: 仕様の合意に達したらそこで止まる。実装・コミット・PR には入らない。仕様が固まったことを最後の返答で伝えてターンを閉じる。そのあと人が「仕様を確認する」で仕様書を1枚作り、承認したらホストが実装（または分割）の指示を送る。',
    '**契約**: 仕様の合意に達したらそこで止まる。実装・コミット・PR には入らない。仕様が固まったことを最後の返答で伝えてターンを閉じる。そのあとホストが仕様書を1枚作り、承認されたら実装（または分割）の指示を送る。',
  ],
  policyMark: '【方針】',

  specDiagnosePlain:
    '報告がバグなら、仕様を詰める前に再現・原因の特定・裏付けまでを示す（修正はしない）。',
  specDiagnoseWith: (skill: string) =>
    `報告がバグなら、仕様を詰める前にまず ${skill} を Skill ツールで呼び、その手順で再現・原因の特定・裏付けまでを示す（修正はしない）。`,

  // The agreement mark is named in pieces: a sent text that held it whole would be read back
  // as an agreement.
  conciergeAgreement:
    'このセッションでは、仕様書の作成と承認をホストが自動で運ぶ。仕様の合意に達した返答に限り、最終行に「[[」「vantrel:spec-agreed」「]]」を空白なしでつないだ1語だけを書く。まだ詰めている返答には書かない。そのあと人が（お礼だけでも）何か書いたときは、合意した仕様がそのまま有効か、改めて合意できていれば、その返答の最終行にも同じ1語を書く。待ってほしいと言われたときや、決まっていないことが残るときは書かない（書かなければ実装は始まらない）。',

  bigPicture: [
    '最初の問いを出す前に、この依頼がもっと大きな要件の一部ではないかを調べる。',
    'CONTEXT.md・docs/adr・設計の文書と、同じ種類の機能を既存の仕組みがどう一般化しているかを読み、読んだものを返答に並べる。',
    'リポジトリに「プロダクトの前提」（毎ターン読まれるルール）があれば、それを最初の材料にし、案ごとに前提に沿うか反するかをトレードオフに書く。前提に反する案は勧めない。',
    'そのうえで「特定のものだけの案」と「一般化した案」をトレードオフとともに並べ、それを最初の問いにする。',
  ].join(''),

  concierge: {
    userOnlyTag: '（人が打つ専用: spec にだけ置ける）',
    noSkills: '（使えるスキルはありません）',
    light:
      'これは決めることの少ない小さな依頼。問いは重ねず、何をどう変えるかを2〜3行で書いて、その返答で合意の印を書く。',
    router: (request: string, skills: string) =>
      [
        'あなたは開発の受付係。人の依頼を読み、この開発をどの局面でどのスキルを使って進めるかの計画を JSON 1つで返す。',
        'ツールは使わない。前置きもコードフェンスも書かず、JSON だけを返す。',
        '',
        '# 依頼',
        request,
        '',
        '# 使えるスキル（名前: 説明）',
        skills,
        '',
        '# 局面（skills のキー）',
        '- diagnose: 報告がバグのとき、仕様を詰める前に再現と原因の裏付けを取る',
        '- spec: 仕様を人と詰める（問い詰め・用語の整理）',
        '- implement: 実装する（テストを先に書く）',
        '- review: 自分の差分を見直す',
        '- fix: CI が赤のとき原因を読んで直す',
        '- conflicts: マージの競合を解く',
        '- pr: PR の本文を書く',
        '',
        '# 決まり',
        '- 各局面には上の一覧に在る名前を1つだけ書く。合うものが無ければ空文字（素の手順で進む）',
        '- 「人が打つ専用」の印があるスキルは spec にしか置けない',
        '- 説明を読んで、その局面の仕事をするスキルだけを選ぶ。名前が似ているだけのものは選ばない',
        '- 同じ名前のスキルが、プラグイン名つき（例: plugin:code-review）と素の名前の両方にあるときは、説明を読んで局面の仕事により合う方を選ぶ。review は、差分が依頼・仕様の求めたものになっているかまで見るものを優先する',
        '- kind は feature / bug / refactor / design / research / small のどれか。small は決めることが無い小さな依頼（typo・文言・1行の修正など）',
        '- label は会話に出す一言（例: バグ修正）。依頼と同じ言語で書く',
        '',
        '# 出力の形',
        '{"kind":"bug","label":"バグ修正","skills":{"diagnose":"","spec":"","implement":"","review":"","fix":"","conflicts":"","pr":""}}',
      ].join('\n'),
  },
}
