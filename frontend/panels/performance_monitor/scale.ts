const EMPTY_SCALE = 10;

const powerOfTen = (value: number): number => 10 ** Math.floor(Math.log10(value));

/** The next even multiple of the value's power of ten: 37 gives 40, 230 gives 400. */
export function roundedMax(max: number): number {
  if (!(max > 0)) {
    return EMPTY_SCALE;
  }
  const power = powerOfTen(max);
  return Math.ceil(max / power / 2) * power * 2;
}

/** The values of the two lines that the grid draws below the top of the scale. */
export function gridValues(scale: number): [number, number] {
  let step = powerOfTen(scale);
  const leadingDigit = Math.floor(scale / step);
  if (leadingDigit !== 1 && leadingDigit % 2 === 1) {
    step *= 2;
  }
  const top = Math.floor(scale / step) * step;
  return [top, top / 2];
}
