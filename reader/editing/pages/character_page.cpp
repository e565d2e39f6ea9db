/*
 * Edits font, size, style, underline, colours and vertical offset of characters, where each may
 * also have no value. Events arrive in TakeOther, which passes them to the Take methods that write
 * to edit_; the Show methods go the other way, from edit_ to the controls. Face, style and size
 * are each a text field with a list below it, and the list must follow the field before the value
 * is taken. The offset is split in two: the field shows its distance and the buttons its
 * direction.
 */
#include "reader/editing/pages/character_page.h"

#include "common/ascii.h"
#include "platform/desk/font.h"
#include "reader/editing/formats/font_choice.h"
#include "reader/editing/formats/measures.h"
#include "reader/editing/pages/pages.enu.h"
#include "reader/editing/samples/color_list.h"
#include "reader/editing/samples/sample_window.h"
#include "reader/editing/samples/samples.enu.h"

namespace reader {
namespace {

using namespace desk;
using namespace uikit;

// These three must stay in a row, as must their lists from 186 to 188, because events are sorted
// by ranges of numbers.
constexpr int kFace = 175, kStyle = 176, kSize = 177;
constexpr int kToList = 11;  // from each of these fields to the list below it
constexpr int kUnderline = 180, kDescription = 132, kSample = 237;
constexpr int kNormal = 218, kRaised = 219, kLowered = 220, kOffset = 100;
constexpr int32_t kUsualOffset = 3 * kTwipsPerPoint, kGreatestOffset = kGreatestWidth;
constexpr uint32_t kStyleBits = TAVCHAR_BOLD | TAVCHAR_ITALIC;
constexpr uint32_t kFirstStyleName = msg::kRegular, kFirstUnderlineName = msg::kNoUnderline,
                   kUnderlineCount = 3;
constexpr intptr_t kNoValue = -1;

constexpr FlagControl<tagTAVCHARA> kFlags[] = {{197, TAVCHAR_STRIKEOUT, &tagTAVCHARA::strikeout},
                                               {199, TAVCHAR_HIDDEN, &tagTAVCHARA::hidden}};

// TakeOther finds the entry by subtracting the first number, so 179 gives index 1. The numbers
// must stay consecutive and in this order.
constexpr struct {
  int id;
  uint32_t bit;
  uint32_t tagTAVCHARA::*member;
  ColorUse use;
} kColors[] = {{178, TAVCHAR_TEXTCOLOR, &tagTAVCHARA::textColor, ColorUse::kInk},
               {179, TAVCHAR_BACKCOLOR, &tagTAVCHARA::backColor, ColorUse::kGround}};

// Also the style's place in its list.
uint32_t StyleOf(const tagTAVCHARA& format) {
  // The mask drops a value that is not given: bold text without the bold bit in its mask counts as
  // regular.
  return ((format.bold ? TAVCHAR_BOLD : 0) | (format.italic ? TAVCHAR_ITALIC : 0)) & format.mask;
}

std::string_view Trimmed(std::string_view text) {
  // For text of blanks only, the search finds nothing and the limit removes just what is there.
  // The next line then adds 1 to the largest value, which wraps to 0 and gives an empty result.
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
  return text.substr(0, text.find_last_not_of(' ') + 1);
}

}  // namespace

std::span<const FlagControl<tagTAVCHARA>> CharacterPage::Flags() const {
  return kFlags;
}

void CharacterPage::ShowOthers() {
  for (const FaceInfo& face : Font_Faces()) List_Add(Window(), kFace + kToList, face.name);
  // Counting up to kStyleBits gives each combination once only if bold and italic are the two
  // lowest bits. The names must be numbered in the same order.
  for (uint32_t style = 0; style <= kStyleBits; ++style)
    List_Add(Window(), kStyle + kToList, String(kFirstStyleName + style), style);
  for (const int points : kUsualFontSizes) List_Add(Window(), kSize + kToList, std::to_string(points));
  if (edit_.MayLack(TAVCHAR_UNDERLINE)) List_Add(Window(), kUnderline, String(msg::kUnchanged), kNoValue);
  for (uint32_t kind = 0; kind < kUnderlineCount; ++kind)
    List_Add(Window(), kUnderline, String(kFirstUnderlineName + kind), kind);
  List_SelectData(Window(), kUnderline, edit_.Gives(TAVCHAR_UNDERLINE) ? Now().underline : kNoValue);
  for (const auto& color : kColors) {
    const ZWND list = Item(color.id);
    ColorList_Initialize(list, color.use);
    ColorList_AddSpecialColor(list, SpecialColor::kAutomatic);
    // Selected first, so that a given colour replaces it in the next line and otherwise it stays.
    if (edit_.MayLack(color.bit)) ColorList_SelectSpecialColor(list, SpecialColor::kUnchanged);
    if (edit_.Gives(color.bit)) ColorList_SelectColor(list, Now().*color.member);
  }
  // The stepper holds a pointer to this page, so the page must outlive the use of the field.
  Length_Setup(Window(), kOffset,
               {.unit = kUnitPoint, .stepper = std::bind_front(&CharacterPage::SteppedOffset, this)});
  // The lists must be full by now, because FollowField searches them.
  ShowApplied();
}

void CharacterPage::ShowApplied() {
  ShowFont();
  ShowOffset();
}

void CharacterPage::ShowFont() {
  // A member without a value leaves its field untouched.
  if (edit_.Gives(TAVCHAR_FONT)) Dlg_SetText(Window(), kFace, FaceName(Now()));
  // A definition may give one of the two. In a selection the other would be mixed, which no style says.
  if (edit_.AllowsUnspecified() ? (Now().mask & kStyleBits) != 0 : edit_.Gives(kStyleBits))
    Dlg_SetText(Window(), kStyle, String(kFirstStyleName + StyleOf(Now())));
  if (edit_.Gives(TAVCHAR_SIZE)) Dlg_SetInt(Window(), kSize, Now().fontSize / kTwipsPerPoint);
  // Setting the text is not enough: the lists and the note about the font depend on it too.
  for (const int field : {kFace, kStyle, kSize}) FollowField(field);
}

void CharacterPage::FollowField(int field) {
  // Copied into a string at once, because the trimmed view must not outlive the text it points
  // into.
  const std::string text(Trimmed(Dlg_Text(Window(), field)));
  const int list = field + kToList, item = List_Find(Window(), list, text);
  // Selecting scrolls: so the list goes along while a name is typed.
  if (item == kNoItem && !text.empty()) List_Select(Window(), list, List_FindPrefix(Window(), list, text));
  // Without an exact match this clears the selection again but leaves the list scrolled. TakeField
  // relies on it: a style counts only if its row is selected.
  List_Select(Window(), list, item);
  if (field == kFace)
    Dlg_SetText(Window(), kDescription,
                text.empty() ? "" : String(item == kNoItem ? msg::kFontIsMissing : msg::kFontIsInstalled));
}

bool CharacterPage::TakeOther(int id, int code) {
  // The buttons may have waited while the user typed, so they catch up here. No branch below
  // handles the event, so the result is still false.
  if (code == kLostFocus && id == kOffset) ShowPosition();
  if (code == kChanged && id >= kFace && id <= kSize) {
    FollowField(id);
    TakeField(id);
  } else if (code == kSelectionChanged && id >= kFace + kToList && id <= kSize + kToList) {
    const int item = List_Selection(Window(), id);
    if (item == kNoItem) return false;
    // From here on a choice in the list is treated just like typed text.
    Dlg_SetText(Window(), id - kToList, List_Text(Window(), id, item));
    FollowField(id - kToList);
    TakeField(id - kToList);
  } else if (code == kSelectionChanged && id == kUnderline) {
    const intptr_t kind = List_SelectedData(Window(), id).value_or(kNoValue);
    Take(TAVCHAR_UNDERLINE, &tagTAVCHARA::underline,
         kind == kNoValue ? std::nullopt : std::optional(static_cast<uint8_t>(kind)));
  } else if (code == kSelectionChanged && (id == kColors[0].id || id == kColors[1].id)) {
    const auto& color = kColors[id - kColors[0].id];
    const std::optional<ColorEntry> entry = ColorList_GetCurrentColor(Item(id));
    // No entry at all is treated like the entry for unchanged: the colour gets no value.
    const bool isGiven = entry && entry->special != SpecialColor::kUnchanged;
    Take(color.bit, color.member, isGiven ? std::optional(entry->color) : std::nullopt);
  } else if (code == kClicked && id >= kNormal && id <= kLowered) {
    TakePosition(id);
  } else if (code == kChanged && id == kOffset) {
    TakeOffset();
  } else {
    return false;
  }
  return true;
}

void CharacterPage::TakeField(int field) {
  const std::string text(Trimmed(Dlg_Text(Window(), field)));
  const uint32_t members = field == kFace   ? uint32_t{TAVCHAR_FONT}
                           : field == kSize ? uint32_t{TAVCHAR_SIZE}
                                            : kStyleBits;
  // An empty field means no value, unlike text that cannot be understood, which falls back to the
  // earlier value.
  if (text.empty()) return edit_.Withdraw(members);
  // What makes no sense applies nothing.
  edit_.Revert(members);
  if (field == kFace) {
    // Asked after the revert, so this compares with the earlier face. Typing "arial" over "Arial"
    // keeps that face as it was.
    const bool isKeptFace = edit_.Gives(members) && common::EqualIgnoringCase(text, FaceName(Now()));
    if (!isKeptFace) PutFace(text, edit_.Kept(), &edit_.Give(members));
  } else if (field == kSize) {
    // A size that cannot be parsed leaves the reverted one in place.
    if (const std::optional<int32_t> size = ParseFontSize(text)) edit_.Give(members).fontSize = *size;
  } else if (const std::optional<intptr_t> style = List_SelectedData(Window(), kStyle + kToList)) {
    edit_.Give(members).bold = (*style & TAVCHAR_BOLD) != 0;
    edit_.Give(members).italic = (*style & TAVCHAR_ITALIC) != 0;
  }
}

void CharacterPage::ShowOffset() {
  // The field has no sign; raised and lowered text at 3 points both show 3.
  Length_Set(Window(), kOffset,
             edit_.Gives(TAVCHAR_OFFSET) ? std::optional(std::abs(Now().offset)) : std::nullopt);
  ShowPosition();
}

void CharacterPage::ShowPosition() {
  // A negative offset raises the text. Without a value, 0 is passed and no button is checked.
  const int button = Now().offset == 0 ? kNormal : Now().offset < 0 ? kRaised : kLowered;
  Dlg_SetRadio(Window(), kNormal, kLowered, edit_.Gives(TAVCHAR_OFFSET) ? button : 0);
}

void CharacterPage::TakePosition(int button) {
  const int sign = button == kNormal ? 0 : button == kRaised ? -1 : 1;
  // Compares only the sign, so a click on the checked button does not reset a distance of, say, 5
  // points to the usual 3.
  const bool wasChecked = edit_.Gives(TAVCHAR_OFFSET) && (Now().offset > 0) - (Now().offset < 0) == sign;
  if (!wasChecked) edit_.Give(TAVCHAR_OFFSET).offset = sign * kUsualOffset;
  // A second click on the checked button takes the value away, where having none is allowed.
  if (wasChecked && edit_.MayLack(TAVCHAR_OFFSET)) edit_.Withdraw(TAVCHAR_OFFSET);
  ShowOffset();
}

// The buttons wait while the field is empty or 0, for "0.5" is typed through both.
void CharacterPage::TakeOffset() {
  const std::optional<int32_t> typed = Length_Get(Window(), kOffset);
  if (!typed) return edit_.Withdraw(TAVCHAR_OFFSET);
  // Limited before the sign is dropped, since the smallest integer has no positive counterpart.
  const int32_t distance = std::abs(std::clamp(*typed, -kGreatestOffset, kGreatestOffset));
  // The direction comes from the buttons, and anything but lowered means raised. If the 0 of "0.5"
  // had already checked kNormal, lowered text would jump up at the 5.
  edit_.Give(TAVCHAR_OFFSET).offset = Dlg_IsChecked(Window(), kLowered) ? distance : -distance;
  if (distance != 0) ShowPosition();
}

// Up raises the text, on whichever side of the baseline it is.
int32_t CharacterPage::SteppedOffset(int32_t distance, int direction) {
  // Rounds down to whole points, but the added twip lets a length that is one short count as
  // whole: 59 becomes 60, while 50 becomes 40.
  const int32_t whole = (std::clamp(distance, 0, kGreatestOffset) + 1) / kTwipsPerPoint * kTwipsPerPoint;
  // Measured upwards from the baseline. From 1 point lowered, a step up gives -20 + 20 = 0, and
  // the next gives 20, which is raised.
  const int32_t height = (Dlg_IsChecked(Window(), kLowered) ? -whole : whole) + direction * kTwipsPerPoint;
  // Only the distance is returned, so the direction must be in the buttons, where TakeOffset looks
  // for it.
  Dlg_SetRadio(Window(), kNormal, kLowered, height == 0 ? kNormal : height > 0 ? kRaised : kLowered);
  return std::min(std::abs(height), kGreatestOffset);
}

void CharacterPage::ShowSample() {
  Preview_ShowLine(Item(kSample), String(msg::kFontSample), Now());
}

}  // namespace reader
