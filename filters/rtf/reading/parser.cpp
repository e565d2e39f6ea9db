#include "filters/rtf/reading/parser.h"

#include <algorithm>
#include <utility>

#include "filters/rtf/rtf.enu.h"

namespace rtf::reading {
namespace {

using enum Word;

constexpr uint32_t kTokensPerStatus = 1024;

// Returns the character that a control word such as "emdash" represents, or 0 for other control words.
char CharacterOf(Word word) {
  constexpr std::pair<Word, char> kCharacters[] = {{kTab, kTabByte},
                                                   {kLine, kLineEndByte},
                                                   {kSpace, ' '},
                                                   {kLeftQuote, '\x91'},
                                                   {kRightQuote, '\x92'},
                                                   {kLeftDoubleQuote, '\x93'},
                                                   {kRightDoubleQuote, '\x94'},
                                                   {kBullet, '\x95'},
                                                   {kEnDash, '\x96'},
                                                   {kEmDash, '\x97'}};
  for (const auto& [name, character] : kCharacters)
    if (name == word) return character;
  return 0;
}

}  // namespace

Parser::Parser(const flt::CFromFilter& out, const Options& options, platform::CFile& file)
    : out_(out),
      options_(options),
      tokens_(file),
      formatter_(out, tokens_, fonts_),
      levels_(out, options.definesStyles),
      objects_(out),
      receiver_{out, tokens_, formatter_},
      records_(receiver_, levels_, options.avoidsEmptyRecords),
      body_([this](Block&& block) {
        BeginFirstRecord();
        records_.SendRecordBlock(block);
      }) {
  groups_.reserve(2 * (kMaxDepth + 2));  // twice the maximum depth, because a destination adds a second state
                                         // for its group
  groups_.push_back({.story = &body_});
}

int32_t Parser::Parse(const std::string& path) {
  const Token* token = tokens_.Next();
  token = token && token->kind == Token::Kind::kOpen ? tokens_.Next() : nullptr;
  if (!token || !token->IsWord(kRtf)) {
    Log(msg::kNotRichText, {path});
    return TFERR_FORMAT;
  }
  survey_ = SurveyDocument(tokens_);
  formatter_.SetDefaultTabWidth(survey_.defaultTabWidth);
  if (!survey_.hasStyleSheet) BeginFirstRecord();
  if (options_.readsOnlyStyles) {
    ReadStyleSheetOnly();
  } else {
    EnterGroup();
    ReadRestOfGroup();
  }
  BeginFirstRecord();
  body_.FinishStory();
  SendHeader(true, logoInHeader_);
  SendHeader(false, logoInFooter_);
  levels_.RemoveUnusedLevels();
  return FinishImport(path);
}

int32_t Parser::FinishImport(const std::string& sourcePath) {
  if (const size_t count = fonts_.GetReplacedCount()) out_.FltLogMessage(msg::kNoEquivalents, {count});
  if (tokens_.Next()) return 0;
  const bool isReadable = !tokens_.HasStopped();
  Log(isReadable ? msg::kEndIsMissing : msg::kNotRichText, {sourcePath});
  return isReadable ? 0 : TFERR_FORMAT;
}

// Defines the levels, and then begins the first record. Does nothing if that has already been done. This must
// wait until the style sheet has been read, because it contains the names of the levels.
void Parser::BeginFirstRecord() {
  if (std::exchange(hasBegun_, true)) return;
  levels_.DefineLevels(survey_.outlineNumbers, headingStyles_);
  out_.Send(TF_RECORD_NEW);
}

void Parser::ReadStyleSheetOnly() {
  while (const Token* token = tokens_.NextTokenInGroup(1))
    if (token->IsWord(kFontTable) || token->IsWord(kColorTable) || token->IsWord(kStyleSheet)) {
      ReadDestination(*token);
    } else if (token->kind == Token::Kind::kWord) {
      fonts_.Apply(*token);
    }
}

Parser::Group& Parser::EnterGroup() {
  if (++destinationDepth_ > kMaxDepth) tokens_.StopReading();
  return groups_.emplace_back(CurrentGroup());
}

void Parser::ReadRestOfGroup() {
  const size_t outside = groups_.size() - 1;
  for (const size_t depth = tokens_.GetGroupDepth(); const Token* token = tokens_.NextTokenInGroup(depth);)
    ProcessToken(*token);
  formatter_.ResetBorder();
  groups_.resize(outside);
  --destinationDepth_;
}

// Returns the text in the rest of the group.
std::string Parser::CollectText() {
  std::string text;
  Group& inner = EnterGroup();
  inner.collectedText = &text;
  inner.isMuted = false;
  ReadRestOfGroup();
  return text;
}

std::string Parser::CollectLatinText() {
  return fonts_.ConvertToLatin(platform::Decode(CollectText(), platform::kUtf8));
}

void Parser::AddCollectedText(std::string_view text) {
  for (const char32_t code : platform::Decode(text, platform::kUtf8))
    ProcessText({.kind = Token::Kind::kUnicode, .number = static_cast<int32_t>(code)});
}

void Parser::ProcessToken(const Token& token) {
  if (++tokenCount_ % kTokensPerStatus == 0) {
    const tagFLTPOSINFO position = tokens_.GetPosition();
    out_.SendStatus(tokens_.GetPercent(), &position);
  }
  if (token.kind == Token::Kind::kWord) {
    ProcessWord(token);
  } else if (token.kind == Token::Kind::kOpen) {
    groups_.emplace_back(CurrentGroup());
  } else if (token.kind == Token::Kind::kClose) {
    formatter_.ResetBorder();
    groups_.pop_back();
  } else if (token.IsText() && !CurrentGroup().isMuted && !CurrentGroup().characters.isDeleted) {
    if (!CurrentGroup().isLettering) return ProcessText(token);
    Token line = token;
    std::ranges::replace_if(
        line.text, [](uint8_t byte) { return byte < ' '; }, ' ');
    ProcessText(line);
  }
}

void Parser::ProcessText(const Token& text) {
  const Font* const font = CurrentGroup().characters.font;
  const bool isAccent = text.kind == Token::Kind::kUnicode && text.number >= 0x300 && text.number < 0x370;
  if (isAccent && !CurrentGroup().collectedText) {
    if (IsTextVisible()) CurrentGroup().story->AddAccent(static_cast<char32_t>(text.number));
  } else if (!CurrentGroup().collectedText) {
    for (const CharacterRun& letters : fonts_.Store(text, font)) AddCharacterRun(letters);
  } else if (IsTextVisible()) {
    for (const char32_t code : fonts_.DecodeText(text, font))
      platform::AppendUtf8(code, CurrentGroup().collectedText);
  }
}

// Adds characters in a font that has their character set, or as a superscript or subscript. Uses the current
// font if possible.
void Parser::AddCharacterRun(const CharacterRun& run) {
  CharacterState& characters = CurrentGroup().characters;
  const uint8_t set = run.characterSet;
  // Each symbol font contains different characters.
  const bool isSymbol = set == flt::kSymbolCharacterSet;
  if (!set || (!isSymbol && characters.font && characters.font->characterSet == set))
    return AddText(run.bytes);
  const CharacterState before = characters;
  const bool hasLetters = characters.font && characters.font->characterSet != kSymbolCharacters;
  const Font& font = hasLetters ? *characters.font : fonts_.DefaultFont();
  if (set == flt::kRaisedCharacters)
    characters.script = CharacterState::Script::kSuper;
  else if (set == flt::kLoweredCharacters)
    characters.script = CharacterState::Script::kSub;
  else
    characters.format.setFont(isSymbol ? run.symbolFace : font.face, isSymbol ? 1 : font.family, set);
  AddText(run.bytes);
  characters = before;
}

void Parser::ProcessWord(const Token& word) {
  Group& group = CurrentGroup();
  // If a destination isn't in a group of its own, it is ignored. Otherwise, it would include the rest of the
  // document.
  const bool isInGroup = tokens_.GetGroupDepth() > 1;
  if (word.word == kPlainParagraph && !group.isListText) hasParagraphFormat_ = true;
  if (IsDestination(word.word)) {
    if (isInGroup) ReadDestination(word);
  } else if (word.isOptional && word.word != kCharStyle) {
    if (isInGroup) SkipOptionalGroup(word);
  } else if (word.word == kUnknown) {
    LogUnknownWord(word);
  } else if (word.word == kCharStyle) {
    group.characters.style = FindStyle(formatter_.GetCheckedNumber(word, 0), StyleKind::kCharacter);
    if (group.field && group.collectedText == &group.field->instruction)
      group.field->linkStyle = group.characters.style;
  } else if (word.word == kParaStyle) {
    group.paragraph.style = FindStyle(formatter_.GetCheckedNumber(word, 0), StyleKind::kParagraph);
    if (group.paragraph.style != plainParagraph_.style) group.paragraph.normal = nullptr;
  } else if (word.word >= kRowDefaults && word.word <= kCellEdge) {
    formatter_.ResetBorder();
    if (!group.isInCell && !group.paragraph.isInNestedTable)
      formatter_.Apply(word, group.story->CurrentRowDefinition());
  } else if (word.word == kPlain && group.isListText && hasParagraphFormat_) {
    // Ignore the control word "plain" if the paragraph's format comes before the list number, because this
    // format also applies to the number. In documents from Microsoft Word, the list number comes first.
  } else if (word.word == kWesternFont) {
    westernFontEnd_ = tokenCount_;
  } else if (word.word == kDeleted && tokenCount_ == westernFontEnd_ + 1) {
    // LibreOffice writes the word at this position if only the paragraph mark after the text is deleted.
  } else if (word.word == kPublished) {
    isPublished_ = true;
  } else if (word.word != kUnhandled && !ApplyFormat(word, group.characters, group.paragraph) &&
             !ProcessBreak(word) && !fonts_.Apply(word)) {
    ApplyToObject(word);
  }
}

bool Parser::ApplyFormat(const Token& word, CharacterState& characters, ParagraphState& paragraph) {
  if (word.word == kPlain) {
    characters = plainCharacters_;
  } else if (word.word == kPlainParagraph) {
    paragraph = plainParagraph_;
    formatter_.ResetBorder();
  } else {
    return formatter_.Apply(word, characters) || formatter_.Apply(word, paragraph);
  }
  return true;
}

bool Parser::ProcessBreak(const Token& token) {
  const Word word = token.word;
  if (const char character = CharacterOf(word)) {
    AddText({character});
  } else if (word == kSection && !hasParagraphFormat_ && !CurrentGroup().story->HasContent()) {
    // The end of the section is ignored here, because LibreOffice has already ended the last paragraph of the
    // section.
    sectionBreak_ = survey_.GetSectionAt(token.offset).startsPage ? token.offset : 0;
  } else if (word == kParagraph && CurrentGroup().paragraph.isDropCap &&
             !CurrentGroup().story->HasContent()) {
    hasParagraphFormat_ = false;  // The paragraph doesn't end here, because its only content, a large first
                                  // letter, belongs to the next one.
  } else if (word == kParagraph || word == kSection) {
    if (!dropCap_.empty()) AddText(std::exchange(dropCap_, {}));
    hasParagraphFormat_ = false;
    fonts_.EndWord();
    if (IsContentVisible())
      CurrentGroup().story->EndParagraph(CurrentParagraph());
    else
      AddText({kLineEndByte});
    if (CurrentGroup().story == &body_) sectionBreak_ = 0;
    if (word == kSection && survey_.GetSectionAt(token.offset).startsPage) sectionBreak_ = token.offset;
    // If the next paragraph has the same format, another page break precedes it.
    if (CurrentGroup().paragraph.pageBreak) ++CurrentGroup().paragraph.pageBreak;
  } else if (word == kPage) {
    if (IsContentVisible()) CurrentGroup().story->BreakPage(CurrentParagraph().isInTable);
  } else if (word >= kPageNumber && word <= kTime) {
    constexpr uint32_t kFirst = static_cast<uint32_t>(kPageNumber);
    if (isInHeader_)
      Add({.code = TF_GENERATE,
           .generated = flt::kGeneratedPageNumber + static_cast<uint32_t>(word) - kFirst});
  } else if (word == kNoteMark) {
    if (CurrentGroup().story == &body_) noteMark_ = CurrentAttributes();
  } else if (word >= kCell && word <= kNestedRow) {
    if (!CurrentGroup().isMuted && !CurrentGroup().collectedText) ProcessTableBreak(word);
  } else {
    return false;
  }
  return true;
}

void Parser::ProcessTableBreak(Word word) {
  // Around tables that are nested three levels deep, LibreOffice ends the outermost cells too early. Such an
  // end is ignored.
  const bool isTooEarly = word == kCell && tokenCount_ == nestedCellEnd_ + 1;
  nestedCellEnd_ = word == kNestedCell || isTooEarly ? tokenCount_ : 0;
  if (isTooEarly) return;
  hasParagraphFormat_ = false;
  ParagraphBuilder& story = *CurrentGroup().story;
  if (word == kNestedCell || word == kNestedRow || CurrentGroup().isInCell) {
    story.MarkNestedTable();
    if (word == kNestedCell || word == kCell)
      AddText({kTabByte});
    else
      story.EndParagraph(CurrentParagraph());
  } else {
    if (word == kCell)
      story.EndCell(CurrentParagraph());
    else
      story.EndRow();
    if (&story == &body_) sectionBreak_ = 0;
  }
}

void Parser::ReadDestination(const Token& word) {
  if (word.word == kFontTable) {
    fonts_.ReadFontTable(tokens_);
  } else if (word.word == kColorTable) {
    formatter_.ReadColorTable(tokens_);
  } else if (word.word == kStyleSheet) {
    ReadStyleSheet();
  } else if (!ReadTextDestination(word) && !ReadObjectDestination(word)) {
    tokens_.SkipRestOfGroup();
  }
}

// Skips a group that this filter doesn't know. If it is in the body, it is passed on unchanged, because a
// filter that writes RTF may be able to use it.
void Parser::SkipOptionalGroup(const Token& word) {
  const bool isPassedOn = word.word == kUnknown && word.opensGroup && receiver_.acceptsFragments &&
                          CurrentGroup().story == &body_ && IsContentVisible();
  const uint64_t start = word.offset;
  const size_t depth = tokens_.GetGroupDepth();
  if (!tokens_.SkipRestOfGroup() || !isPassedOn || !tokens_.IsAtEndOfGroup(depth)) return;
  std::string fragment = "{\\*" + tokens_.GetBytesSince(start) + "}";
  if (fragment.find('\0') == std::string::npos)
    Add({.code = TFX_UNHANDLED_DATA, .text = std::move(fragment)});
}

bool Parser::IsTextVisible() {
  const Group& group = CurrentGroup();
  return !group.isMuted && !group.characters.isDeleted &&
         !(group.isIndexEntry && group.characters.format.hidden);
}

TextAttributes Parser::CurrentAttributes() {
  return {CurrentGroup().characters.GetFormat(), CurrentGroup().characters.style, CurrentGroup().link};
}

ParagraphState Parser::CurrentParagraph() {
  ParagraphState state = CurrentGroup().paragraph;
  state.isInTable |= CurrentGroup().isInCell || state.isInNestedTable;
  if (!state.pageBreak && CurrentGroup().story == &body_) state.pageBreak = sectionBreak_;
  state.pageBreak = CurrentGroup().pageBreakBeforeBox.value_or(state.pageBreak);
  return state;
}

void Parser::AddText(std::string text) {
  const Group& group = CurrentGroup();
  if (text.empty() || !IsTextVisible()) return;
  if (group.collectedText) {
    *group.collectedText += platform::ToUtf8(text);
    return;
  }
  if (group.paragraph.isDropCap) {
    dropCap_ += text;
    return;
  }
  if (!group.isListText) text.insert(0, std::exchange(dropCap_, {}));
  // LibreOffice writes a blank before each list number. This blank is removed.
  if (group.isListText && !group.story->HasContent()) text.erase(0, text.find_first_not_of(' '));
  if (group.characters.isInCapitals) text = flt::FltToUpper(text, group.characters.format.charSet);
  if (!text.empty()) Add({.text = std::move(text)});
}

void Parser::Add(Item item) {
  if (!IsContentVisible()) return;
  item.attributes = CurrentAttributes();
  AddToStory(std::move(item));
}

void Parser::AddToStory(Item&& item) {
  CurrentGroup().story->Add(std::move(item), CurrentParagraph());
}

void Parser::Log(uint32_t messageId, flt::Inserts inserts) const {
  const tagFLTPOSINFO position = tokens_.GetPosition();
  out_.FltLogMessage(messageId, &position, inserts);
}

void Parser::LogUnknownWord(const Token& word) {
  if (!CurrentGroup().isMuted && logged_.insert(word.text).second) Log(msg::kUnknownCommand, {word.text});
}

}  // namespace rtf::reading
