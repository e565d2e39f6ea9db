// The limits of fields for lengths, and the steps of their spin boxes. Lengths are in twips (1/20 point).
#pragma once

#include <cstdint>

namespace reader {

constexpr int32_t kMaxWidth = 31680, kWidthStep = 360;
constexpr int32_t kMaxSpace = 7200, kSpaceStep = 180;
// Negative column widths are percentages, in hundredths of a percent.
constexpr int32_t kMinColumnWidth = -25000;

// Returns the next larger width (`direction` is 1) or the next smaller one (-1). A width of 0 means
// "automatic", and is never skipped.
int32_t GetNextColumnWidth(int32_t width, int direction);
// Returns the next multiple of 5 twips in this direction, from 0 to `max`.
int32_t StepLengthBy5Twips(int32_t twips, int direction, int32_t max);

// A stored line spacing contains the number of whole lines in the low byte, and the rest in the next byte, in
// 256ths of a line.
constexpr int32_t kSingleLineSpacing = 256, kMaxLineSpacing = 5 * kSingleLineSpacing;
// Converts a stored line spacing to 256ths of a line, or back.
constexpr int32_t ConvertStoredLineSpacing(int32_t spacing) {
  return (spacing & 0xFF) << 8 | (spacing >> 8 & 0xFF);
}
// Increases or decreases a line spacing, which is in 256ths of a line, by a twentieth of a line.
int32_t StepLineSpacing(int32_t spacing, int direction);

}  // namespace reader
