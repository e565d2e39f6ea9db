// The format of controls on the clipboard. Numbers are little-endian.
//
//   bytes   contents
//   1       length of the title. If it is 255 or more, this byte is 0xFF, and the length follows in 2 bytes.
//           If it is 0xFFFE or more, these 2 bytes are 0xFFFF, and the length follows in 4 bytes
//           title of the window from which the controls were copied
//   2       number of items
//           the items as in a template file, but with positions relative to the corner of the canvas
#include "template_editor/editing/control_clipboard.h"

#include <algorithm>

#include "common/byte_reader_and_writer.h"
#include "template_editor/editing/template_control_insertion.h"

namespace template_editor {
namespace {

constexpr uint8_t kLongTitle = 0xFF;
constexpr uint16_t kLongerTitle = 0xFFFF;

struct Clip {
  std::string title;
  std::vector<CDlgItem> items;
};

// Converts a position relative to the corner of the dialog to one relative to the corner of the canvas, or
// back if `sign` is -1. Overflows wrap around, so that converting back always restores the original position.
CDlgItem Shifted(CDlgItem item, const CoordinateConverter& metrics, int sign) {
  item.x = static_cast<int16_t>(item.x + sign * metrics.ToUnitsX(metrics.GetOrigin().x));
  item.y = static_cast<int16_t>(item.y + sign * metrics.ToUnitsY(metrics.GetOrigin().y));
  return item;
}

void WriteTitle(common::ByteWriter& out, std::string_view title) {
  out.WriteU8(static_cast<uint8_t>(std::min<size_t>(title.size(), kLongTitle)));
  if (title.size() >= kLongerTitle - 1) {
    out.WriteU16(kLongerTitle);
    out.WriteU32(static_cast<uint32_t>(title.size()));
  } else if (title.size() >= kLongTitle) {
    out.WriteU16(static_cast<uint16_t>(title.size()));
  }
  out.Append(title);
}

std::string ReadTitle(common::ByteReader& in) {
  uint32_t length = in.ReadU8();
  if (length == kLongTitle) length = in.ReadU16();
  if (length == kLongerTitle) length = in.ReadU32();
  const common::Bytes title = in.ReadBytes(length);
  return {title.begin(), title.end()};
}

std::optional<Clip> ReadClip(std::string_view bytes) {
  Clip clip;
  common::ByteReader in({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
  size_t count = 0;
  try {
    clip.title = ReadTitle(in);
    count = in.ReadU16();
  } catch (const common::DamagedBytes&) {
    return {};
  }
  bytes.remove_prefix(bytes.size() - in.Remaining());
  while (clip.items.size() < count) {
    auto item = templates::ReadNextItem(bytes);
    if (!item) return {};
    clip.items.push_back(std::move(*item));
  }
  return clip;
}

bool PasteItem(TemplateEditor& editor, CDlgItem item, Kind kind) {
  const auto next = GetNextControlID(editor, kind);
  if (!next) return false;
  if (IsQueryVariable(kind)) item.id = *next;
  const bool mayRepeat = item.id == templates::kInsertButton || item.id == templates::kNoId;
  const auto hasId = [&](const CControl& control) { return control.item.id == item.id; };
  if (!mayRepeat && std::ranges::any_of(editor.GetControls(), hasId)) return false;
  const size_t position = GetInsertPosition(editor, kind);
  if (!editor.ProcessToken(CInsert{position, std::move(item)})) return false;
  editor.AddToSelection(position);
  return true;
}

}  // namespace

std::string CopyControls(const TemplateEditor& editor, std::string_view title) {
  const std::vector<size_t> selected = editor.GetSelectedControls();
  common::ByteWriter head;
  WriteTitle(head, title);
  head.WriteU16(static_cast<uint16_t>(selected.size()));
  std::string bytes(head.Get().begin(), head.Get().end());
  for (const size_t position : selected)
    AppendItem(bytes, Shifted(editor.GetControls()[position].item, editor.GetCoordinateConverter(), 1));
  return bytes;
}

bool PasteControls(TemplateEditor& editor, std::string_view bytes, std::string_view title) {
  constexpr int kGap = 5;
  const std::optional<Clip> clip = ReadClip(bytes);
  if (!clip) return true;
  editor.SelectDocument();
  const UndoBlock block = editor.StartUndoBlock();
  bool tookAll = true;
  for (const CDlgItem& copied : clip->items) {
    CDlgItem item = Shifted(copied, editor.GetCoordinateConverter(), -1);
    if (clip->title == title) {
      item.x = ClampPosition(item.x + kGap);
      item.y = ClampPosition(item.y + item.cy + kGap);
    }
    if (const auto kind = FindKind(item); kind && !PasteItem(editor, std::move(item), *kind)) tookAll = false;
  }
  return tookAll;
}

}  // namespace template_editor
