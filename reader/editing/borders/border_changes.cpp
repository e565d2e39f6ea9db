/*
 * Turns a row of line widths from a constant table into a complete border for a paragraph, table
 * cell or table, so that all presets share the same spacing, line color and kind of mask.
 */
#include "reader/editing/borders/border_changes.h"

#include "reader/editing/format_dialog_pages/pages.enu.h"

namespace reader {
namespace {

struct PresetRow {
  uint32_t name;
  // In twips, in the order left, top, right, bottom, between rows, between columns. Omitted widths
  // are 0, so {0, 120} is only a bar at the top, 8 pixels thick in the preview.
  int32_t widths[kSideCount];
  bool isShaded = false;
};

constexpr PresetRow kParagraphPresets[kPresetCount] = {
    {msg::kNoBorder, {}},
    {msg::kBox, {30, 30, 30, 30}},
    {msg::kTopAndBottom, {0, 30, 0, 30}},
    {msg::kShadowedBox, {15, 15, 30, 30}},
    {msg::kThinBox, {15, 15, 15, 15}},
    {msg::kBarAtTop, {0, 120}},
};
constexpr PresetRow kTablePresets[kPresetCount] = {
    {msg::kNoBorder, {}},
    {msg::kBoxWithGrid, {30, 30, 30, 30, 15, 15}},
    {msg::kThinBox, {15, 15, 15, 15}},
    {msg::kThinGrid, {15, 15, 15, 15, 15, 15}},
    {msg::kColumns, {15, 15, 15, 15, 0, 15}},
    {msg::kRows, {0, 30, 0, 30, 15}},
};
// For table cells, this preset replaces the last entry of `kParagraphPresets`.
constexpr PresetRow kShadedCell = {msg::kShadedTopAndBottom, {0, 30, 0, 30}, true};

}  // namespace

BorderPreset GetBorderPreset(BorderKind kind, int presetIndex) {
  constexpr int32_t kSpace = 43;
  constexpr uint32_t kSilver = 0xC0C0C0;
  const PresetRow& row = kind == BorderKind::kTable ? kTablePresets[presetIndex]
                         : kind == BorderKind::kCell && presetIndex == kPresetCount - 1
                             ? kShadedCell
                             : kParagraphPresets[presetIndex];
  // The mask covers the shading and every line that this kind can have, even lines with a width of
  // 0. So `kNoBorder` specifies absent lines rather than leaving them unspecified, and an unshaded
  // preset specifies empty shading.
  tagFULLBORDER border{.mask = GetLineMask(GetSides(kind)) | kShading};
  for (int side = 0; side < kSideCount; ++side)
    border.lines[side] = {row.widths[side] ? kSpace : 0, row.widths[side], TAVCOLOR_SPECIAL};
  if (row.isShaded) border.shade = {1, kSilver};
  return {row.name, border};
}

}  // namespace reader
