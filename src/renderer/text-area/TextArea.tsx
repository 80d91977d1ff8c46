import { type ComponentProps, useImperativeHandle, useLayoutEffect, useRef } from 'react'

interface TextAreaProps extends Omit<ComponentProps<'textarea'>, 'value' | 'defaultValue'> {
  value: string
}

/**
 * A box to write in. One ⌘Z takes back a stretch of writing, or what the application has changed in
 * the text. Left to React, the browser counts each letter by itself, and mixes up the rest.
 */
export function TextArea({ value, ref, onChange, ...rest }: TextAreaProps) {
  const box = useRef<HTMLTextAreaElement>(null)
  const isTouched = useRef(false)
  const isOurs = useRef(false)
  useImperativeHandle(ref, () => box.current!, [])

  useLayoutEffect(() => {
    // React writes it after each key, which ends the stretch.
    Object.defineProperty(box.current, 'defaultValue', { get: () => '', set: () => {} })
  }, [])
  // At every drawing, as the owner may have changed what was typed.
  useLayoutEffect(() => {
    const field = box.current
    if (!field || field.value === value) return
    isOurs.current = true
    if (isTouched.current) rewrite(field, value)
    // A box that is closed by now takes nothing from the browser: what was sent would still stand there.
    if (field.value !== value) field.value = value
    isOurs.current = false
  })

  return (
    <textarea
      ref={box}
      defaultValue={value}
      onChange={event => {
        isTouched.current = true
        if (!isOurs.current) onChange?.(event)
      }}
      {...rest}
    />
  )
}

/** In the one way that the browser can take back, which works only where the focus is. */
function rewrite(field: HTMLTextAreaElement, text: string): void {
  const before = document.activeElement
  if (before !== field) field.focus({ preventScroll: true })
  field.select()
  document.execCommand(text === '' ? 'delete' : 'insertText', false, text)
  if (before === field) return
  if (before instanceof HTMLElement && before !== document.body) before.focus()
  else field.blur()
}
