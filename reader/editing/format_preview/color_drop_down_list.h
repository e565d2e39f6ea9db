// Fills a drop-down list (a `choice` in a dialog resource) with the names of colors, and with a small picture
// of each.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/desk/types.h"

namespace reader {

// Entries with a special meaning. All other entries are kOrdinary.
enum class SpecialColor { kOrdinary = -1, kAutomatic = 0, kMixed = 1, kNone = 2, kUnchanged = 4 };

// The automatic color is black for text and lines, and white for backgrounds and shading.
enum class ColorUse { kForeground, kBackground };

struct ColorEntry {
  // The color in the form that infobases store. For special entries other than kAutomatic, this value has no
  // meaning.
  uint32_t color;
  SpecialColor special;
};

// Adds the sixteen standard colors. Entries that are added later appear above them.
void ColorList_Initialize(ZWND list, ColorUse use);

// These functions add an entry unless the list already contains it. They return the position of the new or
// existing entry.
int ColorList_AddSpecialColor(ZWND list, SpecialColor special);
int ColorList_AddCustomColor(ZWND list, uint32_t color);
void ColorList_RemoveSpecialColor(ZWND list, SpecialColor special);
// Returns the position of an entry, or -1 if there is none. `color` is only compared for ordinary entries.
int ColorList_FindColor(ZWND list, uint32_t color, SpecialColor special = SpecialColor::kOrdinary);

// The Select functions add the entry first if it is missing. `color` can be the stored form of the automatic
// color.
void ColorList_SelectColor(ZWND list, uint32_t color);
void ColorList_SelectSpecialColor(ZWND list, SpecialColor special);
std::optional<ColorEntry> ColorList_GetCurrentColor(ZWND list);

// Converts a stored color to the color that is displayed.
ZCOLOR GetTavColor(uint32_t color, ColorUse use);

}  // namespace reader
