// Changes the selected sides of a border when the user edits them on the dialog page for lines and shading.
#pragma once

#include <bit>
#include <optional>

#include "reader/editing/formats/format_change_tracker.h"

namespace reader {

// The type of object that has the border. The low bits represent the sides that its border can have.
enum class BorderKind : uint32_t { kParagraph = 0xF, kCell = 0x800F, kTable = 0x803F };

constexpr uint32_t GetSides(BorderKind kind) {
  return static_cast<uint32_t>(kind) & kAllSides;
}

struct BorderPreset {
  uint32_t textId;  // the string ID of the preset's description
  tagFULLBORDER border;
};
constexpr int kPresetCount = 6;
BorderPreset GetBorderPreset(BorderKind kind, int presetIndex);

// The selected sides of a border that the user is editing.
class SelectedSides {
 public:
  SelectedSides(FormatChangeTracker<tagFULLBORDER>* edit, uint32_t sides) : edit_(edit), sides_(sides) {}

  // These functions return the value that all selected sides have in common, or no value if the sides differ
  // or don't specify it.
  std::optional<int32_t> GetCommonWidth() const {
    return GetCommonValue(GetWidthMask(sides_), &tagTAVBORDER::width);
  }
  std::optional<int32_t> GetCommonSpace() const {
    return GetCommonValue(GetSpaceMask(sides_), &tagTAVBORDER::space);
  }
  std::optional<uint32_t> GetCommonColor() const {
    return GetCommonValue(GetColorMask(sides_), &tagTAVBORDER::color);
  }
  // These functions report whether some or all of the selected sides are completely unspecified. On such a
  // side, each paragraph or cell keeps its current border line.
  bool HasUnspecifiedSides() const { return CountUnspecifiedSides() > 0; }
  bool AreAllSidesUnspecified() const { return CountUnspecifiedSides() == std::popcount(sides_); }

  // Each of these functions changes one property of all selected sides, and leaves the other two properties
  // unchanged. If no value is given, each side gets its original value back.
  void SetWidth(std::optional<int32_t> width) { Set(GetWidthMask(sides_), &tagTAVBORDER::width, width); }
  void SetSpace(std::optional<int32_t> space) { Set(GetSpaceMask(sides_), &tagTAVBORDER::space, space); }
  void SetColor(std::optional<uint32_t> color) { Set(GetColorMask(sides_), &tagTAVBORDER::color, color); }

 private:
  bool HasSide(int side) const { return sides_ & 1u << side; }

  int CountUnspecifiedSides() const {
    int count = 0;
    for (int side = 0; side < kSideCount; ++side)
      count += HasSide(side) && !(edit_->Current().mask & GetLineMask(1u << side));
    return count;
  }

  template <class Value>
  std::optional<Value> GetCommonValue(uint32_t memberMask, Value tagTAVBORDER::*member) const {
    if (!edit_->HasValues(memberMask)) return std::nullopt;
    std::optional<Value> common;
    for (int side = 0; side < kSideCount; ++side) {
      if (!HasSide(side)) continue;
      const Value value = edit_->Current().lines[side].*member;
      if (common && *common != value) return std::nullopt;
      common = value;
    }
    return common;
  }

  template <class Value>
  void Set(uint32_t members, Value tagTAVBORDER::*member, std::optional<Value> value) {
    if (!value) return edit_->RevertMembers(members);
    for (int side = 0; side < kSideCount; ++side)
      if (HasSide(side)) edit_->ModifyMembers(members).lines[side].*member = *value;
  }

  FormatChangeTracker<tagFULLBORDER>* edit_;
  uint32_t sides_;
};

}  // namespace reader
