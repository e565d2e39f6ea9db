/*
 * Keeps all state in the list control: the data of an item encodes its color or special meaning,
 * and a window property holds the ColorUse. ColorList_Initialize must come first, because the
 * automatic color depends on that property. The Add functions search the item data before they
 * insert, which prevents duplicates. The Select functions go through them, so selecting a missing
 * color creates its entry.
 */
#include "reader/editing/format_preview/color_drop_down_list.h"

#include <string>

#include "common/txr.h"
#include "platform/desk/dialog.h"
#include "platform/desk/window.h"
#include "reader/editing/format_preview/color_swatches.h"
#include "reader/editing/format_preview/samples.enu.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;

// The names are assigned by position: the second color gets the message kBlack + 1. The order here
// must match the order of the messages.
constexpr uint32_t kStandardColors[] = {0x000000, 0x000080, 0x008000, 0x008080, 0x800000, 0x800080,
                                        0x808000, 0x808080, 0xC0C0C0, 0x0000FF, 0x00FF00, 0x00FFFF,
                                        0xFF0000, 0xFF00FF, 0xFFFF00, 0xFFFFFF};
// The value of a SpecialColor is added to kFirstSpecialName, so kUnchanged uses the message
// kAutomaticColor + 4. The enum values can't be renumbered without the messages.
constexpr uint32_t kFirstSpecialName = msg::kAutomaticColor, kFirstStandardName = msg::kBlack;
constexpr uint32_t kRgbBits = 0xFFFFFF;
constexpr int32_t kSwatchSide = 16;
constexpr ZCOLOR kFrameColor = 0x808080;
constexpr char kUseProperty[] = "ColorUse";

// Returns the data for a list item. This is the color of an ordinary entry, or a negative number for a
// special one.
intptr_t GetItemData(uint32_t color, SpecialColor special) {
  // The special values 0, 1, 2 and 4 become -1, -2, -3 and -5, which can't collide with a color.
  // `color` is ignored for them, so a search for a special entry can pass 0.
  return special == SpecialColor::kOrdinary ? intptr_t{color} : -1 - static_cast<intptr_t>(special);
}

// Returns the stored form of the automatic color. For backgrounds, all color bits must be set, as they are in
// the default format. Any other value would be stored as a change to the text.
uint32_t GetAutomaticColor(ZWND list) {
  const auto use = static_cast<ColorUse>(Wnd_GetProperty(list, kUseProperty));
  return TAVCOLOR_SPECIAL | GetTavColor(TAVCOLOR_SPECIAL, use);
}

std::string DrawSquare(ZCOLOR color) {
  // The frame is 16 units wide and 14 high. The second rectangle is one unit smaller on each side
  // and is drawn on top, so a gray border remains.
  constexpr ZRECT kFrame = {0, 1, kSwatchSide, kSwatchSide - 1};
  return MakeSvgRect(kFrame, kFrameColor) + MakeSvgRect(kFrame.Inflated(-1, -1), color);
}

std::string DrawSwatch(uint32_t color, SpecialColor special) {
  switch (special) {
    case SpecialColor::kMixed:
      return DrawSquare(kWhite) + "<path d='M1 14L15 2V14Z' fill='gray'/>";
    case SpecialColor::kNone:
      return DrawSquare(kWhite) + "<path d='M1 14L15 2' stroke='firebrick' stroke-width='1.3'/>";
    case SpecialColor::kUnchanged:
      return "<path d='M.5 1.5h15v13H.5z' fill='none' stroke='gray' stroke-dasharray='2 2'/>";
    // Also handles kAutomatic. The mask removes the TAVCOLOR_SPECIAL flag and leaves black or
    // white.
    default:
      return DrawSquare(color & kRgbBits);
  }
}

int Insert(ZWND list, int position, uint32_t name, uint32_t color, SpecialColor special) {
  // The picture needs the actual position, which List_Insert returns. The argument can't be used
  // for this, since it may be kNoItem.
  position =
      List_Insert(list, kSelf, position, uikit::FormatResourceString(name), GetItemData(color, special));
  List_SetPicture(list, kSelf, position, MakeSvgPicture(DrawSwatch(color, special), kSwatchSide));
  return position;
}

}  // namespace

void ColorList_Initialize(ZWND list, ColorUse use) {
  Wnd_SetProperty(list, kUseProperty, static_cast<uintptr_t>(use));
  uint32_t name = kFirstStandardName;
  for (const uint32_t color : kStandardColors) Insert(list, kNoItem, name++, color, SpecialColor::kOrdinary);
}

int ColorList_AddSpecialColor(ZWND list, SpecialColor special) {
  if (const int position = ColorList_FindColor(list, 0, special); position != kNoItem) return position;
  // The color only affects the swatch of kAutomatic. The other special entries have fixed
  // pictures.
  return Insert(list, 0, kFirstSpecialName + static_cast<uint32_t>(special), GetAutomaticColor(list),
                special);
}

int ColorList_AddCustomColor(ZWND list, uint32_t color) {
  // This also finds the standard colors, so 0x0000FF returns its named entry instead of adding a
  // custom one. A new entry goes to the top and shifts the positions of all others by one.
  if (const int position = ColorList_FindColor(list, color); position != kNoItem) return position;
  return Insert(list, 0, msg::kCustomColor, color, SpecialColor::kOrdinary);
}

void ColorList_RemoveSpecialColor(ZWND list, SpecialColor special) {
  if (const int position = ColorList_FindColor(list, 0, special); position != kNoItem)
    List_Remove(list, kSelf, position);
}

int ColorList_FindColor(ZWND list, uint32_t color, SpecialColor special) {
  return List_FindData(list, kSelf, GetItemData(color, special));
}

void ColorList_SelectColor(ZWND list, uint32_t color) {
  // Has to be tested first. Otherwise, the stored automatic color would be added as a custom
  // color.
  if (color & TAVCOLOR_SPECIAL) return ColorList_SelectSpecialColor(list, SpecialColor::kAutomatic);
  List_Select(list, kSelf, ColorList_AddCustomColor(list, color));
}

void ColorList_SelectSpecialColor(ZWND list, SpecialColor special) {
  List_Select(list, kSelf, ColorList_AddSpecialColor(list, special));
}

std::optional<ColorEntry> ColorList_GetCurrentColor(ZWND list) {
  const std::optional<intptr_t> data = List_SelectedData(list, kSelf);
  if (!data) return std::nullopt;
  if (*data >= 0) return ColorEntry{static_cast<uint32_t>(*data), SpecialColor::kOrdinary};
  // Reverses GetItemData: -3 becomes -1 + 3 = 2, which is kNone.
  return ColorEntry{GetAutomaticColor(list), static_cast<SpecialColor>(-1 - *data)};
}

ZCOLOR GetTavColor(uint32_t color, ColorUse use) {
  // The flag takes precedence over any color bits that are stored with it.
  if (color & TAVCOLOR_SPECIAL) return use == ColorUse::kForeground ? kBlack : kWhite;
  return color & kRgbBits;
}

}  // namespace reader
