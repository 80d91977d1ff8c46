import { useState } from 'react'
import { THEMES } from '../../../src/shared/shell/theme'
import type { Scene } from '../scene'

export interface FoundScene extends Pick<Scene, 'layout'> {
  name: string
}

const LOOKS = THEMES.flatMap(theme => [`en,${theme}`, `ja,${theme}`])
const WIDTHS = ['940px', '1280px', '100%']

/** Every scene by name, one of them shown in the chosen language, theme and width. */
export function Index({ scenes }: { scenes: FoundScene[] }) {
  const [scene, setScene] = useState(location.hash.slice(1) || scenes[0]?.name || '')
  const [look, setLook] = useState(LOOKS[0]!)
  const [width, setWidth] = useState(WIDTHS[1]!)
  const [locale, theme] = look.split(',')
  return (
    <div style={{ display: 'grid', gridTemplateColumns: '220px 1fr', height: '100%' }}>
      <nav style={{ overflowY: 'auto', padding: 'var(--gap-4)' }}>
        <select className="field" value={look} onChange={event => setLook(event.target.value)}>
          {LOOKS.map(option => (
            <option key={option}>{option}</option>
          ))}
        </select>
        <select className="field" value={width} onChange={event => setWidth(event.target.value)}>
          {WIDTHS.map(option => (
            <option key={option}>{option}</option>
          ))}
        </select>
        {scenes.map(({ name, layout }) => (
          <a
            key={name}
            className="menu-item"
            href={`#${name}`}
            data-layout={layout}
            aria-current={name === scene || undefined}
            onClick={() => setScene(name)}
          >
            {name}
          </a>
        ))}
      </nav>
      <iframe
        title={scene}
        src={`?${new URLSearchParams({ scene, locale: locale!, theme: theme! })}`}
        style={{ width, height: '100%', border: 0 }}
      />
    </div>
  )
}
