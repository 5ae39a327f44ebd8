// The kit's sliders follow any button of the mouse. One that opens a menu is released there, and the
// slider, with a motor perhaps, would go on following the pointer.
addEventListener(
  'pointerdown',
  (event) => {
    const isOnSlider = event.target instanceof Element && event.target.closest('[data-slider-impl]')
    if (isOnSlider && event.button !== 0) event.stopPropagation()
  },
  { capture: true },
)

export {}
