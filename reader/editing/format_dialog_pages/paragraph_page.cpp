/*
 * Ties the controls of the paragraph dialog to the members of tagTAVPARA. Most controls are rows
 * in constant tables, which the base class uses to fill them and to store the input. Line spacing
 * has its own code, because its value is converted between the format and the field. When a
 * control has changed the format, the base class calls ShowSample to draw a paragraph with the
 * current values.
 */
#include "reader/editing/format_dialog_pages/paragraph_page.h"

#include "reader/editing/format_dialog_pages/pages.enu.h"
#include "reader/editing/format_preview/format_sample_window.h"
#include "reader/editing/formats/spin_box_steps.h"

namespace reader {
namespace {

using namespace desk;
using namespace uikit;

constexpr int kLineSpacing = 107, kSample = 237;
constexpr uint32_t kFirstVersionWithKeeping = 1024;

// Only the first-line indent can be negative, which makes a hanging indent. The last two rows set
// zeroIsAuto.
constexpr LengthControl<tagTAVPARA> kLengths[] = {
    {100, TAVPARA_LEFTINDENT, &tagTAVPARA::leftIndent, 0, kMaxWidth, kWidthStep},
    {101, TAVPARA_FIRSTINDENT, &tagTAVPARA::firstIndent, -kMaxWidth, kMaxWidth, kWidthStep},
    {102, TAVPARA_RIGHTINDENT, &tagTAVPARA::rightIndent, 0, kMaxWidth, kWidthStep},
    {103, TAVPARA_SPACEBEFORE, &tagTAVPARA::spaceBefore, 0, kMaxSpace, kSpaceStep},
    {104, TAVPARA_SPACEAFTER, &tagTAVPARA::spaceAfter, 0, kMaxSpace, kSpaceStep},
    {105, TAVPARA_WIDTH, &tagTAVPARA::width, 0, kMaxWidth, kWidthStep, true},
    {106, TAVPARA_LINEHEIGHT, &tagTAVPARA::lineHeight, 0, kMaxSpace, kSpaceStep, true}};
constexpr FlagControl<tagTAVPARA> kKeepFlags[] = {{197, TAVPARA_FLAG1, &tagTAVPARA::flag1},
                                                  {198, TAVPARA_FLAG2, &tagTAVPARA::flag2}};
// The index of a value is the offset of its button from ID 218, so a click on button 220 stores 2.
// RadioControls holds just a span, so this array must outlive the table.
constexpr uint32_t kAlignments[] = {0, 1, 2, 3};
constexpr RadioControls<tagTAVPARA> kRadios[] = {
    {218, TAVPARA_ALIGNMENT, &tagTAVPARA::alignment, kAlignments}};

}  // namespace

std::span<const LengthControl<tagTAVPARA>> ParagraphPage::GetLengthControls() const {
  return kLengths;
}

std::span<const FlagControl<tagTAVPARA>> ParagraphPage::GetFlagControls() const {
  return kKeepFlags;
}

std::span<const RadioControls<tagTAVPARA>> ParagraphPage::GetRadioControls() const {
  return kRadios;
}

void ParagraphPage::ShowCustomControls() {
  // The base class has already filled these check boxes, so they still display their values when
  // disabled.
  for (const auto& flag : kKeepFlags)
    Dlg_Enable(Window(), flag.id, infobaseVersion_ >= kFirstVersionWithKeeping);
  Length_SetupField(Window(), kLineSpacing,
                    {.min = kSingleLineSpacing,
                     .max = kMaxLineSpacing,
                     .scale = kSingleLineSpacing,
                     .stepper = StepLineSpacing});
  // ReadCustomControl uses the same conversion in the opposite direction. It must therefore be its
  // own inverse, or the value would change between display and storage.
  if (edit_.HasValues(TAVPARA_LINESPACING))
    Length_SetValue(Window(), kLineSpacing, ConvertStoredLineSpacing(Current().lineSpacing));
}

bool ParagraphPage::ReadCustomControl(int id, int code) {
  if (id != kLineSpacing || code != kChanged) return false;
  const std::optional<int32_t> spacing = Length_GetValueInRange(Window(), id);
  // Invalid input and input out of range arrive as an empty value, which clears the member.
  SetValue(TAVPARA_LINESPACING, &tagTAVPARA::lineSpacing,
           spacing ? ConvertStoredLineSpacing(*spacing) : spacing);
  return true;
}

void ParagraphPage::ShowSample() {
  const ZWND sample = GetControl(kSample);
  const std::string sentence = GetString(msg::kParagraphSample);
  Preview_BeginUpdate(sample);
  Document_SetZoom(sample, 50);
  Preview_WriteGrayText(sample, GetString(msg::kParagraphBefore));
  Preview_BeginParagraph(sample);
  // The sentence is repeated so that the paragraph can wrap, which makes the first-line indent and
  // the line spacing visible. The gray text around it shows the space before and after.
  Preview_WriteText(sample, sentence + ' ' + sentence + ' ' + sentence, nullptr, &Current());
  Preview_BeginParagraph(sample);
  Preview_WriteGrayText(sample, GetString(msg::kParagraphAfter));
  Preview_EndUpdate(sample);
}

}  // namespace reader
