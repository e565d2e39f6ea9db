// The part of `TextConverterBase` that converts fields. A field consists of a begin mark, the instruction and
// an end mark. Before the end mark, there may be a separator and the result that Word displayed last. Fields
// can be nested.
#include <algorithm>
#include <utility>

#include "filters/kit/style_and_object_name_generator.h"
#include "filters/word/conversion/text_converter_base.h"
#include "platform/code_page.h"

namespace word {
namespace {

constexpr uint32_t kMaxInstruction = 4096;

std::string ToLatin(std::string_view ofInstruction) {
  return platform::Transliterate(platform::Decode(ofInstruction, platform::kUtf8));
}

}  // namespace

FieldAction GetCommonFieldAction(uint8_t type) {
  using enum FieldAction;
  constexpr uint8_t kDropped[] = {0, 1, 4, 9, 38, 40, 41, 42, 43, 44, 48, 63, 74, 75, 76, 77, 84};
  constexpr uint8_t kEquation = 49;  // has no result, because Word draws the equation itself
  constexpr std::pair<uint8_t, FieldAction> kConverted[] = {
      {3, kReference}, {10, kTextFromPage},  {33, kPage},        {37, kReference},   {50, kButton},
      {51, kButton},   {52, kOutlineNumber}, {53, kLegalNumber}, {54, kPlainNumber}, {57, kSymbol},
      {58, kEmbed},    {67, kLinkedPicture}, {71, kForm},        {83, kForm}};
  for (const auto& [converted, action] : kConverted)
    if (type == converted) return action;
  if (type == kEquation) return kUnsupported;
  return std::ranges::binary_search(kDropped, type) ? kDrop : kShowResult;
}

// Returns the instruction of the field, in UTF-8. A nested field is replaced by its result.
flt::FieldInstruction TextConverterBase::ReadInstruction(const Field& field) const {
  std::string instruction;
  const uint32_t end = std::min(field.separator, field.begin + kMaxInstruction);
  for (uint32_t position = field.begin + 1; position < end; ++position) {
    const char16_t character = text_[position];
    if (character == kFieldBegin) {
      position = std::max(position, document_.GetFieldAt(position).separator);
    } else if (character > 0xFF) {
      platform::AppendUtf8(character, &instruction);
    } else if (character >= ' ' || character == kTab) {
      const auto byte = static_cast<uint8_t>(character == kTab ? ' ' : character);
      platform::AppendUtf8(platform::ToUnicode(byte), &instruction);
    }
  }
  return flt::ParseFieldInstruction(instruction);
}

void TextConverterBase::BeginField() {
  const Field field = document_.GetFieldAt(position_);
  const std::optional<uint8_t> stored = document_.GetFieldTypeAt(position_);
  if (!field.end || field.end >= range_.end) FailUnclosedField(stored);
  const uint8_t type = stored ? *stored : GuessFieldType(field);
  FieldAction action = GetFieldAction(type);
  if (action == FieldAction::kForm && !WriteFormField(field)) action = FieldAction::kUnsupported;
  if (action == FieldAction::kUnsupported) out_.LogOnce(out_.GetMessageIds().unsupportedField, type);
  if (action != FieldAction::kButton) HideTextBefore(field.separator + 1);
  WriteField(action, field);
}

void TextConverterBase::WriteField(FieldAction action, const Field& field) {
  using enum FieldAction;
  switch (action) {
    case kShowResult:
      return;
    case kPage:
      if (!context_.isInHeader) return;  // outside of headers, keep the page number that Word displayed last
      out_.Send(TF_GENERATE, nullptr, flt::kGeneratedPageNumber);
      hasText_ = true;
      return HideTextBefore(FindPageCountEnd(field) + 1);
    case kTextFromPage: {
      // If there is only one paragraph with this style, such as the name of the company on the cover, all
      // pages show the same text.
      const flt::FieldInstruction instruction = ReadInstruction(field);
      if (!context_.isInHeader || !flt::RepeatsTextFromPage(instruction) ||
          document_.IsStyleUsedOnce(instruction.GetArgument()))
        return;
      break;
    }
    case kReference:
      return field.separator < field.end ? BeginJump(ReadInstruction(field).GetArgument(), field) : void();
    case kButton:
      return WriteButtonField(field);
    case kHyperlink:
      return WriteHyperlink(field);
    case kEmbed:
      return WriteEmbeddedObject(field);
    case kLinkedPicture:
      return WriteLinkedPicture(field);
    case kSymbolAndResult:
      return WriteSymbolField(field);
    case kSymbol:
      WriteSymbolField(field);
      break;
    case kOutlineNumber:
    case kLegalNumber:
    case kPlainNumber: {
      const auto kind = action == kOutlineNumber ? LegacyParagraphNumbering::kOutline
                        : action == kLegalNumber ? LegacyParagraphNumbering::kLegal
                                                 : LegacyParagraphNumbering::kPlain;
      Write(import_.numbers.GetNextFieldNumber(kind, paragraph_.style->heading,
                                               !std::exchange(hasCountedField_, true)));
      break;
    }
    case kForm:
    case kDrop:
    case kUnsupported:
      break;
  }
  HideTextBefore(field.end + 1);
}

uint32_t TextConverterBase::FindPageCountEnd(const Field& pageNumber) const {
  enum : uint8_t { kPageCount = 26, kSectionPageCount = 66 };
  uint32_t position = pageNumber.end + 1;
  const uint32_t limit = std::min<uint32_t>(position + flt::kMaxTextBeforePageCount + 1, range_.end);
  while (position < limit && text_[position] >= ' ') ++position;
  if (position >= limit || text_[position] != kFieldBegin) return pageNumber.end;
  const std::optional<uint8_t> type = document_.GetFieldTypeAt(position);
  const uint32_t end = document_.GetFieldAt(position).end;
  if ((type != kPageCount && type != kSectionPageCount) || !end) return pageNumber.end;
  const auto getText = [&](uint32_t begin, uint32_t textEnd) {
    std::string text;
    for (uint32_t at = begin; at < std::min(textEnd, range_.end); ++at)
      text += text_[at] <= UINT8_MAX ? static_cast<char>(text_[at]) : '?';
    return text;
  };
  const uint32_t after = end + 1;
  return end +
         static_cast<uint32_t>(flt::GetPageUnitLength(getText(pageNumber.end + 1, position),
                                                      getText(after, after + flt::kMaxTextBeforePageCount)));
}

// Begins a link unless another one is open, because links can't be nested. For example, the page number in a
// table of contents belongs to the link of its entry.
void TextConverterBase::BeginLink(TFCODE code, const void* data, uint32_t endPosition) {
  if (!linkEnd_ && out_.Send(code, data) == 0) linkEnd_ = endPosition;
}

void TextConverterBase::BeginJump(const std::string& destination, const Field& field) {
  const std::string name = flt::MakeValidName(platform::Decode(destination, platform::kUtf8));
  const FLTJUMPLINK link{.destination = name.c_str()};
  if (!name.empty()) BeginLink(TF_JUMP_LINK, &link, field.end);
}

void TextConverterBase::EndLink() {
  if (std::exchange(linkEnd_, std::nullopt)) out_.Send(TF_END_LINK);
}

void TextConverterBase::WriteHyperlink(const Field& field) {
  const flt::FieldInstruction instruction = ReadInstruction(field);
  std::string address = instruction.GetArgument(), mark = instruction.FindSwitch('l').value_or("");
  if (address.starts_with('#')) mark = std::exchange(address, "").substr(1);
  if (address.empty()) {
    BeginJump(mark, field);
  } else {
    BeginLink(TF_WWW_URL_LINK, ToLatin(mark.empty() ? address : address + '#' + mark).c_str(), field.end);
  }
  if (field.separator < field.end) return;
  out_.Write(ToLatin(address.empty() ? mark : address));
  hasText_ = true;
}

// Shows the text of a button, which is the rest of the instruction after the first two words. The text keeps
// its formats.
void TextConverterBase::WriteButtonField(const Field& field) {
  const flt::FieldInstruction instruction = ReadInstruction(field);
  if (instruction.GetArgument().empty()) return HideTextBefore(field.end + 1);
  uint32_t position = field.begin + 1;
  for (int word = 0; word < 2; ++word) {
    while (position < field.separator && text_[position] == ' ') ++position;
    while (position < field.separator && text_[position] != ' ') ++position;
  }
  HideTextBefore(position + 1);
  if (instruction.keyword != "MACROBUTTON") BeginJump(instruction.GetArgument(), field);
}

void TextConverterBase::WriteSymbolField(const Field& field) {
  constexpr int64_t kMaxSize = 1638, kLastCode = 0xFFFF;
  const flt::FieldInstruction instruction = ReadInstruction(field);
  const int64_t code = flt::ParseLeadingNumber(instruction.GetArgument());
  if (code < ' ' || code > kLastCode) return;

  Chp symbol = run_;
  const int64_t size = flt::ParseLeadingNumber(instruction.FindSwitch('s').value_or(""));
  if (size > 0) symbol.Set(Chp::kSize, &Chp::hps, 2 * static_cast<int32_t>(std::min(size, kMaxSize)));
  Font font{.name = ToLatin(instruction.FindSwitch('f').value_or("")), .charSet = Font::kSymbols};
  if (const auto known = std::ranges::find(document_.fonts, font.name, &Font::name);
      known != document_.fonts.end())
    font = *known;
  if (size > 0 || !font.name.empty()) {
    SendCharacterFormat(symbol, font.name.empty() ? nullptr : &font);
    isRunShown_ = false;
  }
  out_.WriteUnicode(static_cast<char32_t>(code));
  hasText_ = true;
}

void TextConverterBase::WriteEmbeddedObject(const Field& field) {
  const uint32_t character = field.separator + 1;
  if (character >= field.end || text_[character] != kPicture) return;
  PlacePicture(document_.GetCharactersAt(field.separator, paragraph_),
               document_.GetCharactersAt(character, paragraph_));
  hasText_ = true;
  HideTextBefore(character + 1);
}

// Writes the text of a form field. A character in the field's instruction refers to the data of the form
// field.
bool TextConverterBase::WriteFormField(const Field& field) {
  const uint32_t end = std::min(field.separator, field.begin + kMaxInstruction);
  for (uint32_t position = field.begin + 1; position < end; ++position) {
    if (text_[position] != kPicture) continue;
    const Chp::Run run = document_.GetCharactersAt(position, paragraph_).run;
    if (!run.isFieldData || !run.location) continue;
    const std::optional<std::u32string> result = document_.ReadFormFieldText(*run.location);
    if (!result) return false;
    for (const char32_t letter : *result) WriteLetter(letter);
    hasText_ |= !result->empty();
    return true;
  }
  return false;
}

// If the picture file can't be placed, the field's result is shown, because it may contain the picture.
void TextConverterBase::WriteLinkedPicture(const Field& field) {
  if (import_.options.pictures) {
    const auto instruction = ReadInstruction(field);
    const std::string name = ToLatin(instruction.GetArgument());
    if (name.empty()) return out_.Log(out_.GetMessageIds().badPictureField, {"INCLUDEPICTURE"});
    // Without the switch \d, the result contains a copy of the picture, so it doesn't matter whether the file
    // exists.
    bool hasCopy = false;
    for (uint32_t position = field.separator; position < field.end; ++position)
      hasCopy |= text_[position] == kPicture && !instruction.FindSwitch('d');
    out_.SetSuppressesMessages(hasCopy);
    const bool isPlaced = import_.objects.PlaceLinkedPicture(name);
    out_.SetSuppressesMessages(false);
    if (!isPlaced) return;
    hasText_ = true;
  }
  HideTextBefore(field.end + 1);
}

}  // namespace word
