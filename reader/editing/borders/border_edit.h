// What the controls of the border page do to the sides that are selected.
#pragma once

#include <optional>

#include "reader/editing/formats/format_edit.h"

namespace reader {

// What has the border. The low bits are the sides that it has.
enum class Bordered : uint32_t { kParagraph = 0xF, kCell = 0x800F, kTable = 0x803F };

constexpr uint32_t SidesOf(Bordered kind) {
  return static_cast<uint32_t>(kind) & kAllSides;
}

struct BorderPreset {
  uint32_t name;  // the number of its text
  tagFULLBORDER border;
};
constexpr int kPresetCount = 6;
BorderPreset PresetOf(Bordered kind, int index);

// A line that is not there has no colour worth keeping: when it gets a width, it is to be automatic.
tagFULLBORDER WithAutomaticAbsentLines(tagFULLBORDER border);

// Some sides of a border that is being edited.
class SelectedSides {
 public:
  SelectedSides(FormatEdit<tagFULLBORDER>* edit, uint32_t sides) : edit_(edit), sides_(sides) {}

  // Nothing unless all of them are given, and agree.
  std::optional<int32_t> Width() const { return Common(&tagTAVBORDER::width); }
  std::optional<int32_t> Space() const { return Common(&tagTAVBORDER::space); }
  std::optional<uint32_t> Color() const { return Common(&tagTAVBORDER::color); }
  bool AreAllUnchanged() const { return (edit_->Now().mask & sides_) == 0; }

  // Each leaves the other two values of every side exact. Nothing gives each side its former value back.
  void SetWidth(std::optional<int32_t> width) { Set(&tagTAVBORDER::width, width); }
  void SetSpace(std::optional<int32_t> space) { Set(&tagTAVBORDER::space, space); }
  void SetColor(std::optional<uint32_t> color) { Set(&tagTAVBORDER::color, color); }

 private:
  template <class Value>
  std::optional<Value> Common(Value tagTAVBORDER::*member) const {
    if (!edit_->Gives(sides_)) return std::nullopt;
    std::optional<Value> common;
    for (int side = 0; side < kSideCount; ++side) {
      if (!(sides_ & 1u << side)) continue;
      const Value value = edit_->Now().lines[side].*member;
      if (common && *common != value) return std::nullopt;
      common = value;
    }
    return common;
  }

  template <class Value>
  void Set(Value tagTAVBORDER::*member, std::optional<Value> value) {
    for (int side = 0; side < kSideCount; ++side) {
      if (!(sides_ & 1u << side)) continue;
      const tagTAVBORDER& kept = edit_->Kept().lines[side];
      tagTAVBORDER& line = edit_->Give(1u << side).lines[side];
      line.*member = value.value_or(kept.*member);
      if (!value && line.width == kept.width && line.space == kept.space && line.color == kept.color)
        edit_->Revert(1u << side);
    }
  }

  FormatEdit<tagFULLBORDER>* edit_;
  uint32_t sides_;
};

}  // namespace reader
