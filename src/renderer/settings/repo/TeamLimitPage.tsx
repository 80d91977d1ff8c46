import { t } from '../../../shared/i18n'
import { MEMBER_LIMIT } from '../../../shared/team/member-limit'
import { SettingRow } from '../SettingRow'
import { ChoiceError, Unread } from './page-parts'
import { useChoice } from './use-choice'

/** How many members a team may have. Steps can't lead out of the range, as typing could. */
export function TeamLimitPage({ repoPath }: { repoPath: string }) {
  const { stored, picked, error, pick } = useChoice(repoPath, 'teamMaxMembers', (limit: number) =>
    window.quorl.setTeamMaxMembers(repoPath, limit),
  )
  if (stored === undefined) return <Unread setting="teamMaxMembers" />
  const shown = picked ?? stored
  const { min, max, usual } = MEMBER_LIMIT
  const texts = t.settings.repo
  return (
    <>
      <SettingRow
        id="team-max-members"
        name={texts.teamMaxMembers}
        note={texts.teamMaxMembersNote(min, max, usual)}
        control={
          // biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as one row
          <div className="stepper" role="group" aria-label={texts.teamMaxMembers}>
            <button
              type="button"
              className="btn icon"
              aria-label={texts.teamMaxMembersDecrease}
              disabled={shown <= min}
              data-repo-team-max-step="down"
              onClick={() => pick(shown - 1)}
            >
              −
            </button>
            <output className="figures" aria-live="polite" data-repo-team-max={shown}>
              {texts.teamMaxMembersValue(shown)}
            </output>
            <button
              type="button"
              className="btn icon"
              aria-label={texts.teamMaxMembersIncrease}
              disabled={shown >= max}
              data-repo-team-max-step="up"
              onClick={() => pick(shown + 1)}
            >
              +
            </button>
          </div>
        }
      />
      <ChoiceError error={error} data-repo-team-max-error="" />
    </>
  )
}
