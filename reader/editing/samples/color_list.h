// A list of colours with their swatches and names: a `choice` of a dialog's resource.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/desk/types.h"

namespace reader {

// Entries that stand for a meaning.
enum class SpecialColor { kOrdinary = -1, kAutomatic = 0, kMixed = 1, kNone = 2, kUnchanged = 4 };

// Automatic is black for text and lines, and white for backgrounds and shading.
enum class ColorUse { kForeground, kBackground };

struct ColorEntry {
  uint32_t color;  // as it is stored; of the special entries only the automatic one has one that counts
  SpecialColor special;
};

// Appends the sixteen standard colours. What is added later stands above them.
void ColorList_Initialize(ZWND list, ColorUse use);

// These two answer the entry's position, and add none that is there already.
int ColorList_AddSpecialColor(ZWND list, SpecialColor special);
int ColorList_AddCustomColor(ZWND list, uint32_t color);
void ColorList_RemoveSpecialColor(ZWND list, SpecialColor special);
// The colour counts for ordinary entries alone. -1 when there is none.
int ColorList_FindColor(ZWND list, uint32_t color, SpecialColor special = SpecialColor::kOrdinary);

// Both add the entry when it is missing. A stored colour may be the automatic one.
void ColorList_SelectColor(ZWND list, uint32_t color);
void ColorList_SelectSpecialColor(ZWND list, SpecialColor special);
std::optional<ColorEntry> ColorList_GetCurrentColor(ZWND list);

// How a stored colour looks on paper.
ZCOLOR GetTavColor(uint32_t color, ColorUse use);

}  // namespace reader
