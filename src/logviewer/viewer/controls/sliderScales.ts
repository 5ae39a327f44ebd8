/** A slider from 0 to 200 whose middle is 100 %: fine steps below it, coarse ones above. */
const makeScale = (min: number, max: number) => ({
  toValue: (position: number) =>
    Math.round(
      position <= 100
        ? min + ((100 - min) * position) / 100
        : 100 + ((max - 100) * (position - 100)) / 100,
    ),
  toPosition: (value: number) =>
    Math.round(
      value <= 100
        ? ((value - min) * 100) / (100 - min)
        : 100 + ((value - 100) * 100) / (max - 100),
    ),
})

export type SliderScale = ReturnType<typeof makeScale>

export const speedScale = makeScale(10, 300)
export const zoomScale = makeScale(1, 1000)
