// The part of Parser that reads notes, headers, document information, bookmarks and fields.
#include <algorithm>
#include <charconv>
#include <utility>

#include "filters/kit/number_formatting.h"
#include "filters/rtf/reading/parser.h"
#include "filters/rtf/rtf.enu.h"

namespace rtf::reading {
namespace {

using enum Word;

constexpr size_t kMaxInitials = 9;
constexpr int32_t kTwipsPerPoint = 20;

std::string ToLatin(std::string_view collected) {
  return platform::Transliterate(platform::Decode(collected, platform::kUtf8));
}

// Returns the link for a HYPERLINK field. If this link has no target, the field isn't imported as a link.
Link HyperlinkOf(const flt::FieldInstruction& instruction) {
  const std::string address = instruction.GetArgument(), mark = instruction.FindSwitch('l').value_or("");
  if (address.empty()) return {TF_JUMP_LINK, ToName(mark)};
  if (address.starts_with('#')) return {TF_JUMP_LINK, ToName(address.substr(1))};
  if (!mark.empty()) return {TF_WWW_URL_LINK, ToLatin(address + '#' + mark)};
  const bool isAddress = address.find_first_of(":?\\.&$") != std::string::npos;
  return isAddress ? Link{TF_WWW_URL_LINK, ToLatin(address)} : Link{TF_JUMP_LINK, ToName(address)};
}

// Returns the kind of generated text for a field, as defined for TF_GENERATE. Returns 0 for other fields.
uint32_t GeneratedBy(std::string_view keyword) {
  constexpr std::string_view kKeywords[] = {"PAGE",     "DATE",   "TIME",    "TITLE",
                                            "FILENAME", "AUTHOR", "SAVEDATE"};
  const auto found = std::ranges::find(kKeywords, keyword);
  return found == std::end(kKeywords) ? 0
                                      : static_cast<uint32_t>(found - kKeywords) + flt::kGeneratedPageNumber;
}

// Reads a decimal number, or a hexadecimal number after "0x". Returns 0 if there is neither.
uint32_t ReadCode(std::string_view text) {
  const bool isHex = text.starts_with("0x") || text.starts_with("0X");
  uint32_t code = 0;
  std::from_chars(text.data() + (isHex ? 2 : 0), text.data() + text.size(), code, isHex ? 16 : 10);
  return code;
}

bool HasContent(const Block& block) {
  const Paragraph* paragraph = std::get_if<Paragraph>(&block);
  return !paragraph || paragraph->hasContent;
}

// Returns whether there are words or numbers, not only pictures.
bool HasWords(const Blocks& blocks) {
  const auto isWord = [](const Item& item) {
    return item.generated || (item.code == TF_TEXT && !std::ranges::all_of(item.text, platform::IsSpace));
  };
  const auto hasWords = [&](const Paragraph& paragraph) {
    return std::ranges::any_of(paragraph.items, isWord);
  };
  return std::ranges::any_of(blocks, [&](const Block& block) {
    if (const Paragraph* const paragraph = std::get_if<Paragraph>(&block)) return hasWords(*paragraph);
    return std::ranges::any_of(std::get<Table>(block).rows, [&](const Row& row) {
      return std::ranges::any_of(row.cells,
                                 [&](const auto& cell) { return std::ranges::any_of(cell, hasWords); });
    });
  });
}

}  // namespace

// Reads the group that this word begins, such as a footnote, a header or a field. Returns false for groups
// that are read elsewhere or must be skipped.
bool Parser::ReadTextDestination(const Token& word) {
  constexpr std::pair<Word, TFCODE> kItems[] = {{kTitle, TF_TITLE},
                                                {kAuthor, TF_AUTHOR},
                                                {kSubject, TF_SUBJECT},
                                                {kAbstract, TF_ABSTRACT},
                                                {kRemark, TF_REMARK}};
  for (const auto& [name, code] : kItems)
    if (name == word.word) return ReadDocumentProperty(code), true;

  switch (word.word) {
    case kInformation:
      EnterGroup().isMuted = true;
      return ReadRestOfGroup(), true;
    case kHeader:
    case kOtherHeader:
    case kFooter:
    case kOtherFooter:
      return ReadHeader(word), true;
    case kFootnote:
      if (!IsContentVisible()) return false;
      return ReadFootnote(), true;
    case kAnnotation:
      if (!IsContentVisible()) return false;
      return ReadNote(initials_ + std::to_string(++annotationCount_), CurrentAttributes()), true;
    case kInitials:
      initials_ = ToName(platform::ToUtf8(CollectLatinText())).substr(0, kMaxInitials);
      return true;
    case kBookmark:
      return ReadBookmark(), true;
    case kIndexEntry:
      EnterGroup().isIndexEntry = true;
      return ReadRestOfGroup(), true;
    case kListText:
      return ReadListText(), true;
    case kNestedRowDefinition:
      EnterGroup().isInCell = true;
      return ReadRestOfGroup(), true;
    case kTwoEncodings:
      return ReadUnicodeAlternative(), true;
    case kUnicodeHalf:
      return true;
    case kField:
      return ReadField(), true;
    case kFieldInstruction:
      if (!CurrentGroup().field) return false;
      EnterGroup().collectedText = &CurrentGroup().field->instruction;
      return ReadRestOfGroup(), true;
    case kFieldResult:
      return ReadFieldResult(), true;
    case kFormData:
      if (!CurrentGroup().field) return false;
      return ReadForm(), true;
    default:
      return false;
  }
}

Blocks Parser::ReadStory() {
  Blocks blocks;
  const auto story =
      std::make_unique<ParagraphBuilder>([&](Block&& block) { blocks.push_back(std::move(block)); });
  Group& inner = EnterGroup();
  inner.characters = plainCharacters_;
  inner.paragraph = plainParagraph_;
  inner.link = nullptr;
  inner.isInCell = false;
  inner.pageBreakBeforeBox.reset();
  inner.story = story.get();
  inner.field = nullptr;
  inner.object = nullptr;
  ReadRestOfGroup();
  story->FinishStory();
  return blocks;
}

// The receiver keeps the first header and the first footer that it gets. Therefore, empty ones are skipped,
// and so are those for left or first pages if the section has a general one. A title page often has a section
// of its own, whose header contains only a logo. Such a header is sent at the end of the document, where it
// is kept only if no other header has text.
void Parser::ReadHeader(const Token& word) {
  const DocumentPrescan::Section section = survey_.GetSectionAt(word.offset);
  const bool isHeader = word.word == kHeader || word.word == kOtherHeader;
  const bool isReplaced =
      (word.word == kOtherHeader && section.hasHeader) || (word.word == kOtherFooter && section.hasFooter);
  if (isReplaced || CurrentGroup().story != &body_ || !IsContentVisible()) {
    tokens_.SkipRestOfGroup();
    return;
  }
  isInHeader_ = true;
  Blocks blocks = ReadStory();
  isInHeader_ = false;
  if (std::ranges::none_of(blocks, HasContent)) return;
  if (HasWords(blocks)) return SendHeader(isHeader, blocks);
  if (Blocks& logo = isHeader ? logoInHeader_ : logoInFooter_; logo.empty()) logo = std::move(blocks);
}

void Parser::SendHeader(bool isHeader, const Blocks& blocks) {
  if (blocks.empty() || out_.Send(isHeader ? TF_HEADER : TF_FOOTER) != 0) return;
  ParagraphAndTableImporter(receiver_).SendBlocks(blocks);
  out_.Send(isHeader ? TF_END_HEADER : TF_END_FOOTER);
}

// Reads a footnote or an endnote. In the text, either the control word for an automatic number or the user's
// own mark precedes the note.
void Parser::ReadFootnote() {
  const std::optional<TextAttributes> numberAttributes = std::exchange(noteMark_, {});
  if (!numberAttributes)
    if (const std::optional<Item> mark = CurrentGroup().story->TakeNoteMark())
      return ReadNote(mark->text, mark->attributes);
  const Tokenizer::State start = tokens_.GetState();
  const Token* const token = tokens_.NextTokenInGroup(start.depth);
  const bool isEndnote = token && token->IsWord(kEndnote);
  tokens_.GoBack(start);
  const int32_t number = isEndnote ? ++endnoteCount_ : ++footnoteCount_;
  const bool isRoman = isEndnote && !survey_.hasArabicEndnotes;
  ReadNote(flt::CreateLinkNumber(number, isRoman ? flt::kLowerRoman : flt::kArabic),
           numberAttributes.value_or(CurrentAttributes()));
}

void Parser::ReadNote(std::string linkText, const TextAttributes& attributes) {
  Item item{TF_POPUP_LINK, std::move(linkText), attributes, std::make_unique<Blocks>(ReadStory())};
  // Makes the link visible. Microsoft Word hides the marks of comments, but users couldn't click a hidden
  // link.
  if (item.attributes.format.hidden) item.attributes.format.setHidden(0);
  AddToStory(std::move(item));
}

void Parser::ReadDocumentProperty(TFCODE code) {
  const std::string text = CollectLatinText(), name = ToName(platform::ToUtf8(text));
  if (name.find_first_not_of("? ") == std::string::npos)
    return;  // The text is empty, or Windows-1252 contains none of its characters.
  if (code == TF_TITLE) {
    out_.Send(code, name.c_str(), FLTDEF_KEEP);
  } else if (out_.Send(code) == 0) {
    receiver_.SendText(text);
    out_.Send(TF_END_RESOURCE, nullptr, code);
  }
}

void Parser::ReadBookmark() {
  isPublished_ = false;
  std::string name = ToName(CollectText());
  if (!name.empty() && !isPublished_ && !CurrentGroup().isMuted) AddToStory({TF_JUMPDEST, std::move(name)});
}

void Parser::ReadListText() {
  ParagraphBuilder& story = *CurrentGroup().story;
  const bool isFirst = !story.HasContent();
  EnterGroup().isListText = true;
  ReadRestOfGroup();
  if (isFirst) story.EndListNumber();
}

// The document contains the same text in two groups. Skips the first one, which is encoded in the document's
// code page. The second one contains Unicode, and is then read like any other text.
void Parser::ReadUnicodeAlternative() {
  const Token* token = tokens_.NextTokenInGroup(tokens_.GetGroupDepth());
  if (!token || token->kind != Token::Kind::kOpen) return;
  tokens_.SkipRestOfGroup();
  tokens_.Next();
}

void Parser::ReadField() {
  Field field;
  EnterGroup().field = &field;
  ReadRestOfGroup();
  if (field.isDone) return;
  EnterGroup();
  BeginField(field);
  ReadRestOfGroup();
}

void Parser::ReadFieldResult() {
  Field* const field = EnterGroup().field;
  if (field && !field->isDone && !BeginField(*field)) tokens_.SkipRestOfGroup();
  ReadRestOfGroup();
}

void Parser::ReadForm() {
  Form& form = CurrentGroup().field->form.emplace();
  form.characters = CurrentGroup().characters;
  for (const size_t depth = tokens_.GetGroupDepth(); const Token* token = tokens_.NextTokenInGroup(depth);) {
    if (token->IsWord(kFormResult)) form.result = token->number;
    if (token->IsWord(kFormDefault)) form.defaultResult = token->number;
    if (token->IsWord(kFormChoice)) form.choices.push_back(CollectText());
  }
}

// Applies the instruction of a field to the current group. Returns false if the saved result of the field
// must not be imported.
bool Parser::BeginField(Field& field) {
  field.isDone = true;
  const flt::FieldInstruction instruction = flt::ParseFieldInstruction(field.instruction);
  const std::string& keyword = instruction.keyword;
  if (keyword == "SET") return false;
  // If there is only one paragraph with this style, such as the name of the company on the cover, all pages
  // show the same text.
  if (isInHeader_ && flt::RepeatsTextFromPage(instruction) && !IsStyleUsedOnce(instruction.GetArgument()))
    return false;
  if (isInHeader_ && (keyword == "NUMPAGES" || keyword == "SECTIONPAGES") &&
      CurrentGroup().story->RemoveTextAfterPageNumber())
    return false;
  if (const uint32_t generated = isInHeader_ ? GeneratedBy(keyword) : 0)
    return Add({.code = TF_GENERATE, .generated = generated}), false;
  if (keyword == "SYMBOL") return !AddSymbol(instruction);
  if (field.form && AddFormResult(*field.form, keyword)) return false;
  if (keyword == "EQ" || keyword == "FORMCHECKBOX" || keyword == "FORMDROPDOWN")
    LogFieldWithoutResult(field.instruction);
  // In templates, MACROBUTTON fields mark text that the user must fill in. Only this text is imported.
  if (keyword == "MACROBUTTON") return AddCollectedText(instruction.remainingText), false;

  Link link{TF_JUMP_LINK};
  if (keyword == "HYPERLINK") link = HyperlinkOf(instruction);
  if (keyword == "PAGEREF" || keyword == "REF" || keyword == "NOTEREF" || keyword == "GOTOBUTTON")
    link.target = ToName(instruction.GetArgument());
  if (link.target.empty()) return true;
  if (const Style* style = field.linkStyle ? field.linkStyle : CurrentGroup().characters.style)
    link.style = style->name;
  CurrentGroup().link = std::make_shared<const Link>(std::move(link));
  if (keyword == "GOTOBUTTON") AddCollectedText(instruction.remainingText);
  return true;
}

// Adds "[x]" or "[ ]" for a check box, or the selected entry of a drop-down list. Returns false if no entry
// is selected, or if the field is neither a check box nor a list. Other fields don't need this function,
// because the document contains their results.
bool Parser::AddFormResult(const Form& form, std::string_view keyword) {
  const int32_t result = form.result == Form::kUntouched ? form.defaultResult : form.result;
  const bool isChoice =
      keyword == "FORMDROPDOWN" && result >= 0 && std::cmp_less(result, form.choices.size());
  if (!isChoice && keyword != "FORMCHECKBOX") return false;
  CurrentGroup().characters = form.characters;
  AddCollectedText(isChoice ? form.choices[static_cast<size_t>(result)] : result ? "[x]" : "[ ]");
  return true;
}

// Logs a field if the document doesn't contain its result. For such fields, Word generates the result from
// the instruction or from the data of a form.
void Parser::LogFieldWithoutResult(std::string_view instruction) {
  const Tokenizer::State start = tokens_.GetState();
  bool hasResult = !IsContentVisible();
  while (const Token* token = hasResult ? nullptr : tokens_.NextTokenInGroup(start.depth))
    hasResult = token->HasWords() || token->IsWord(kPicture);
  tokens_.GoBack(start);
  std::string text = ToLatin(instruction);
  text.erase(0, text.find_first_not_of(' '));
  text.erase(text.find_last_not_of(' ') + 1);
  if (!hasResult && logged_.insert(text).second) Log(msg::kFieldLeftOut, {text});
}

bool Parser::AddSymbol(const flt::FieldInstruction& instruction) {
  // High byte of the Unicode characters that represent the bytes of symbol fonts.
  constexpr uint32_t kSymbolPage = 0xF0;
  const char32_t code = ReadCode(instruction.GetArgument());
  const bool isByte = code <= UINT8_MAX || code >> 8 == kSymbolPage;
  if (isByte && (code & UINT8_MAX) < ' ') return false;
  CharacterState& characters = CurrentGroup().characters;
  characters.isInCapitals = false;
  if (const std::string face = ToLatin(instruction.FindSwitch('f').value_or("")); !face.empty()) {
    const Font* const font = fonts_.FindFace(face);
    characters.format.setFont(face, font ? font->family : 0,
                              font ? font->characterSet : uint8_t{kSymbolCharacters});
  }
  if (const uint32_t points = ReadCode(instruction.FindSwitch('s').value_or(""));
      points && points <= INT16_MAX)
    characters.format.setPoints(static_cast<int32_t>(points) * kTwipsPerPoint);
  AddText(isByte ? std::string{static_cast<char>(code)} : fonts_.ConvertToLatin({&code, 1}));
  return true;
}

}  // namespace rtf::reading
