#include "reader/editing/format_dialog_pages/font_page.h"

#include "common/ascii_case.h"
#include "platform/desk/font.h"
#include "reader/editing/format_dialog_pages/pages.enu.h"
#include "reader/editing/format_preview/color_drop_down_list.h"
#include "reader/editing/format_preview/format_sample_window.h"
#include "reader/editing/format_preview/samples.enu.h"
#include "reader/editing/formats/font_name_and_size_formats.h"
#include "reader/editing/formats/spin_box_steps.h"

namespace reader {
namespace {

using namespace desk;
using namespace uikit;

constexpr int kFace = 175, kStyle = 176, kSize = 177;
// Each of these text fields has a list below it. The ID of the list is the ID of the text field plus this
// number.
constexpr int kFieldToList = 11;
constexpr int kUnderline = 180, kDescription = 132, kSample = 237;
constexpr int kNormal = 218, kRaised = 219, kLowered = 220, kOffset = 100;
constexpr int32_t kDefaultOffset = 3 * kTwipsPerPoint, kMaxOffset = kMaxWidth;
constexpr uint32_t kStyleBits = TAVCHAR_BOLD | TAVCHAR_ITALIC;
constexpr uint32_t kFirstStyleName = msg::kRegular, kFirstUnderlineName = msg::kNoUnderline,
                   kUnderlineCount = 3;
constexpr intptr_t kNoValue = -1;

constexpr FlagControl<tagTAVCHARA> kFlags[] = {{197, TAVCHAR_STRIKEOUT, &tagTAVCHARA::strikeout},
                                               {199, TAVCHAR_HIDDEN, &tagTAVCHARA::hidden}};

constexpr struct {
  int id;
  uint32_t bit;
  uint32_t tagTAVCHARA::*member;
  ColorUse use;
} kColors[] = {{178, TAVCHAR_TEXTCOLOR, &tagTAVCHARA::textColor, ColorUse::kForeground},
               {179, TAVCHAR_BACKCOLOR, &tagTAVCHARA::backColor, ColorUse::kBackground}};

// Returns the bits for bold and italic. Their value is also the index of this font style in the list:
// regular, bold, italic, bold italic.
uint32_t GetStyleBits(const tagTAVCHARA& format) {
  return ((format.bold ? TAVCHAR_BOLD : 0) | (format.italic ? TAVCHAR_ITALIC : 0)) & format.mask;
}

std::string_view TrimBlanks(std::string_view text) {
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  return text.substr(0, text.find_last_not_of(' ') + 1);
}

}  // namespace

std::span<const FlagControl<tagTAVCHARA>> FontPage::GetFlagControls() const {
  return kFlags;
}

void FontPage::ShowCustomControls() {
  for (const FaceInfo& face : Font_Faces()) List_Add(Window(), kFace + kFieldToList, face.name);
  for (uint32_t style = 0; style <= kStyleBits; ++style)
    List_Add(Window(), kStyle + kFieldToList, GetString(kFirstStyleName + style), style);
  for (const int points : kStandardFontSizes)
    List_Add(Window(), kSize + kFieldToList, std::to_string(points));
  if (edit_.CanBeUnspecified(TAVCHAR_UNDERLINE))
    List_Add(Window(), kUnderline, GetString(msg::kUnchanged), kNoValue);
  for (uint32_t kind = 0; kind < kUnderlineCount; ++kind)
    List_Add(Window(), kUnderline, GetString(kFirstUnderlineName + kind), kind);
  List_SelectData(Window(), kUnderline, edit_.HasValues(TAVCHAR_UNDERLINE) ? Current().underline : kNoValue);
  for (const auto& color : kColors) {
    const ZWND list = GetControl(color.id);
    ColorList_Initialize(list, color.use);
    ColorList_AddSpecialColor(list, SpecialColor::kAutomatic);
    if (edit_.CanBeUnspecified(color.bit)) ColorList_SelectSpecialColor(list, SpecialColor::kUnchanged);
    if (edit_.HasValues(color.bit)) ColorList_SelectColor(list, Current().*color.member);
  }
  Length_SetupField(Window(), kOffset,
                    {.unit = kUnitPoint, .stepper = std::bind_front(&FontPage::StepOffset, this)});
  RefreshAfterApply();
}

void FontPage::RefreshAfterApply() {
  ShowFont();
  ShowOffset();
}

void FontPage::ShowFont() {
  if (edit_.HasValues(TAVCHAR_FONT)) Dlg_SetText(Window(), kFace, GetFontFaceName(Current()));
  // In a style, the field displays a font style even if only one of bold and italic is specified. In selected
  // text, an unspecified value means that only part of the text is bold or italic. The list has no entry for
  // this, so the field remains empty.
  if (edit_.AllowsUnspecifiedMembers() ? (Current().mask & kStyleBits) != 0 : edit_.HasValues(kStyleBits))
    Dlg_SetText(Window(), kStyle, GetString(kFirstStyleName + GetStyleBits(Current())));
  if (edit_.HasValues(TAVCHAR_SIZE)) Dlg_SetInt(Window(), kSize, Current().fontSize / kTwipsPerPoint);
  for (const int field : {kFace, kStyle, kSize}) SelectTypedEntry(field);
}

void FontPage::SelectTypedEntry(int fieldId) {
  const std::string text(TrimBlanks(Dlg_Text(Window(), fieldId)));
  const int list = fieldId + kFieldToList, item = List_Find(Window(), list, text);
  // While the user types a name, briefly select the first entry that begins with the typed text, so that the
  // list scrolls to it.
  if (item == kNoItem && !text.empty()) List_Select(Window(), list, List_FindPrefix(Window(), list, text));
  List_Select(Window(), list, item);
  if (fieldId == kFace)
    Dlg_SetText(Window(), kDescription,
                text.empty() ? "" : GetString(item == kNoItem ? msg::kFontIsMissing : msg::kFontIsInstalled));
}

bool FontPage::ReadCustomControl(int id, int code) {
  if (code == kLostFocus && id == kOffset) ShowPosition();
  if (code == kChanged && id >= kFace && id <= kSize) {
    SelectTypedEntry(id);
    ReadField(id);
  } else if (code == kSelectionChanged && id >= kFace + kFieldToList && id <= kSize + kFieldToList) {
    const int item = List_SelectedIndex(Window(), id);
    if (item == kNoItem) return false;
    Dlg_SetText(Window(), id - kFieldToList, List_Text(Window(), id, item));
    SelectTypedEntry(id - kFieldToList);
    ReadField(id - kFieldToList);
  } else if (code == kSelectionChanged && id == kUnderline) {
    const intptr_t kind = List_SelectedData(Window(), id).value_or(kNoValue);
    SetValue(TAVCHAR_UNDERLINE, &tagTAVCHARA::underline,
             kind == kNoValue ? std::nullopt : std::optional(static_cast<uint8_t>(kind)));
  } else if (code == kSelectionChanged && (id == kColors[0].id || id == kColors[1].id)) {
    const auto& color = kColors[id - kColors[0].id];
    const std::optional<ColorEntry> entry = ColorList_GetCurrentColor(GetControl(id));
    const bool isSpecified = entry && entry->special != SpecialColor::kUnchanged;
    SetValue(color.bit, color.member, isSpecified ? std::optional(entry->color) : std::nullopt);
  } else if (code == kClicked && id >= kNormal && id <= kLowered) {
    TogglePosition(id);
  } else if (code == kChanged && id == kOffset) {
    ReadOffset();
  } else {
    return false;
  }
  return true;
}

void FontPage::ReadField(int fieldId) {
  const std::string text(TrimBlanks(Dlg_Text(Window(), fieldId)));
  const uint32_t members = fieldId == kFace   ? uint32_t{TAVCHAR_FONT}
                           : fieldId == kSize ? uint32_t{TAVCHAR_SIZE}
                                              : kStyleBits;
  if (text.empty()) return edit_.Clear(members);
  // If the input is invalid, the original values remain.
  edit_.RevertMembers(members);
  if (fieldId == kFace) {
    const bool isKeptFace =
        edit_.HasValues(members) && common::EqualIgnoringAsciiCase(text, GetFontFaceName(Current()));
    if (!isKeptFace) SetFontFace(text, edit_.Original(), &edit_.ModifyMembers(members));
  } else if (fieldId == kSize) {
    if (const std::optional<int32_t> size = ParseFontSize(text))
      edit_.ModifyMembers(members).fontSize = *size;
  } else if (const std::optional<intptr_t> style = List_SelectedData(Window(), kStyle + kFieldToList)) {
    edit_.ModifyMembers(members).bold = (*style & TAVCHAR_BOLD) != 0;
    edit_.ModifyMembers(members).italic = (*style & TAVCHAR_ITALIC) != 0;
  }
}

void FontPage::ShowOffset() {
  Length_SetValue(Window(), kOffset,
                  edit_.HasValues(TAVCHAR_OFFSET) ? std::optional(std::abs(Current().offset)) : std::nullopt);
  ShowPosition();
}

void FontPage::ShowPosition() {
  const int button = Current().offset == 0 ? kNormal : Current().offset < 0 ? kRaised : kLowered;
  Dlg_SetCheckedRadio(Window(), kNormal, kLowered, edit_.HasValues(TAVCHAR_OFFSET) ? button : 0);
}

void FontPage::TogglePosition(int buttonId) {
  const int sign = buttonId == kNormal ? 0 : buttonId == kRaised ? -1 : 1;
  const bool wasChecked =
      edit_.HasValues(TAVCHAR_OFFSET) && (Current().offset > 0) - (Current().offset < 0) == sign;
  if (!wasChecked) edit_.ModifyMembers(TAVCHAR_OFFSET).offset = sign * kDefaultOffset;
  if (wasChecked && edit_.CanBeUnspecified(TAVCHAR_OFFSET)) edit_.Clear(TAVCHAR_OFFSET);
  ShowOffset();
}

// The radio buttons don't change while the field is empty or contains 0, because the user may be typing
// "0.5".
void FontPage::ReadOffset() {
  const std::optional<int32_t> typed = Length_GetValue(Window(), kOffset);
  if (!typed) return edit_.Clear(TAVCHAR_OFFSET);
  const int32_t distance = std::abs(std::clamp(*typed, -kMaxOffset, kMaxOffset));
  edit_.ModifyMembers(TAVCHAR_OFFSET).offset = Dlg_IsChecked(Window(), kLowered) ? distance : -distance;
  if (distance != 0) ShowPosition();
}

// The up button of the field always raises the text, even if the text is below the baseline.
int32_t FontPage::StepOffset(int32_t distance, int direction) {
  const int32_t whole = (std::clamp(distance, 0, kMaxOffset) + 1) / kTwipsPerPoint * kTwipsPerPoint;
  const int32_t height = (Dlg_IsChecked(Window(), kLowered) ? -whole : whole) + direction * kTwipsPerPoint;
  Dlg_SetCheckedRadio(Window(), kNormal, kLowered, height == 0 ? kNormal : height > 0 ? kRaised : kLowered);
  return std::min(std::abs(height), kMaxOffset);
}

void FontPage::ShowSample() {
  Preview_ShowLine(GetControl(kSample), GetString(msg::kFontSample), Current());
}

}  // namespace reader
