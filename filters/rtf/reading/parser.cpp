#include "filters/rtf/reading/parser.h"

#include <algorithm>
#include <utility>

#include "filters/rtf/rtf.enu.h"

namespace rtf::reading {
namespace {

using enum Word;

constexpr uint32_t kTokensPerStatus = 1024;

// 0 for a word that is no character.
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
      levels_(out),
      objects_(out),
      receiver_{out, tokens_, formatter_},
      records_(receiver_, levels_, options.avoidsEmptyRecords),
      body_([this](Block&& block) { records_.Send(block); }) {
  groups_.reserve(2 * (kMostDepth + 2));  // each may have a destination
  groups_.push_back({.story = &body_});
}

int32_t Parser::Parse(const std::string& path) {
  const Token* token = tokens_.Next();
  token = token && token->kind == Token::Kind::kOpen ? tokens_.Next() : nullptr;
  if (!token || !token->Is(kRtf)) {
    Log(msg::kNotRichText, {path});
    return TFERR_FORMAT;
  }
  survey_ = TakeSurvey(tokens_);
  levels_.DefinePlaceholders(survey_.outlineNumbers);
  out_.Send(TF_RECORD_NEW);
  if (options_.readsOnlyStyles) {
    ReadStylesOnly();
  } else {
    Enter();
    ReadRest();
  }
  body_.End();
  levels_.RemoveUnused();
  return Finish(path);
}

int32_t Parser::Finish(const std::string& path) {
  if (const size_t count = fonts_.MissingCount()) out_.FltLogMessage(msg::kNoEquivalents, {count});
  if (tokens_.Next()) return 0;
  const bool isReadable = !tokens_.HasGivenUp();
  Log(isReadable ? msg::kEndIsMissing : msg::kNotRichText, {path});
  return isReadable ? 0 : TFERR_FORMAT;
}

void Parser::ReadStylesOnly() {
  while (const Token* token = tokens_.NextInside(1))
    if (token->Is(kFontTable) || token->Is(kColorTable) || token->Is(kStyleSheet)) {
      ReadDestination(*token);
    } else if (token->kind == Token::Kind::kWord) {
      fonts_.Apply(*token);
    }
}

Parser::Group& Parser::Enter() {
  if (++destinationDepth_ > kMostDepth) tokens_.GiveUp();
  return groups_.emplace_back(Top());
}

void Parser::ReadRest() {
  const size_t outside = groups_.size() - 1;
  for (const size_t depth = tokens_.Depth(); const Token* token = tokens_.NextInside(depth);) Take(*token);
  formatter_.ForgetBorder();
  groups_.resize(outside);
  --destinationDepth_;
}

// The text of the rest of the group.
std::string Parser::Collect() {
  std::string text;
  Group& inner = Enter();
  inner.collected = &text;
  inner.isMuted = false;
  ReadRest();
  return text;
}

std::string Parser::CollectLatin() {
  return fonts_.ToLatin(platform::Decode(Collect(), platform::kUtf8));
}

void Parser::AddCollected(std::string_view text) {
  for (const char32_t code : platform::Decode(text, platform::kUtf8))
    TakeText({.kind = Token::Kind::kUnicode, .number = static_cast<int32_t>(code)});
}

void Parser::Take(const Token& token) {
  if (++tokenCount_ % kTokensPerStatus == 0) {
    const tagFLTPOSINFO position = tokens_.Position();
    out_.SendStatus(tokens_.Percent(), &position);
  }
  if (token.kind == Token::Kind::kWord) {
    TakeWord(token);
  } else if (token.kind == Token::Kind::kOpen) {
    groups_.emplace_back(Top());
  } else if (token.kind == Token::Kind::kClose) {
    formatter_.ForgetBorder();
    groups_.pop_back();
  } else if (token.IsText() && !Top().isMuted && !Top().characters.isDeleted) {
    if (!Top().isLettering) return TakeText(token);
    Token line = token;
    std::ranges::replace_if(
        line.text, [](uint8_t byte) { return byte < ' '; }, ' ');
    TakeText(line);
  }
}

void Parser::TakeText(const Token& text) {
  const Font* const font = Top().characters.font;
  if (!Top().collected) {
    for (const Letters& letters : fonts_.Store(text, font)) AddLetters(letters);
  } else if (ShowsText()) {
    for (const char32_t code : fonts_.Decode(text, font)) platform::AppendUtf8(code, Top().collected);
  }
}

// Adds letters in a font that has their character set. This is the current font if possible.
void Parser::AddLetters(const Letters& letters) {
  CharacterState& characters = Top().characters;
  const uint8_t set = letters.characterSet;
  const bool isSymbol = set == flt::kSymbolCharacterSet;  // in the font "Symbol"; other symbol fonts differ
  if (!set || (!isSymbol && characters.font && characters.font->characterSet == set))
    return AddText(letters.bytes);
  const CharacterState before = characters;
  const bool hasLetters = characters.font && characters.font->characterSet != kSymbolCharacters;
  const Font& font = hasLetters ? *characters.font : fonts_.Default();
  characters.format.setFont(isSymbol ? "Symbol" : font.face, isSymbol ? 1 : font.family, set);
  AddText(letters.bytes);
  characters = before;
}

void Parser::TakeWord(const Token& word) {
  Group& group = Top();
  // A destination without a group of its own would swallow the document.
  const bool isInGroup = tokens_.Depth() > 1;
  if (word.word == kPlainParagraph && !group.isListText) hasParagraphFormat_ = true;
  if (IsDestination(word.word)) {
    if (isInGroup) ReadDestination(word);
  } else if (word.isOptional && word.word != kCharStyle) {
    if (isInGroup) SkipOptionalGroup(word);
  } else if (word.word == kUnknown) {
    LogUnknown(word);
  } else if (word.word == kCharStyle) {
    group.characters.style = FindStyle(formatter_.Checked(word, 0), StyleKind::kCharacter);
    if (group.field && group.collected == &group.field->instruction)
      group.field->linkStyle = group.characters.style;
  } else if (word.word == kParaStyle) {
    group.paragraph.style = FindStyle(formatter_.Checked(word, 0), StyleKind::kParagraph);
    if (group.paragraph.style != plainParagraph_.style) group.paragraph.normal = nullptr;
  } else if (word.word >= kRowDefaults && word.word <= kCellEdge) {
    formatter_.ForgetBorder();
    if (!group.isInCell && !group.paragraph.isInNestedTable)
      formatter_.Apply(word, group.story->Definition());
  } else if (word.word == kPlain && group.isListText && hasParagraphFormat_) {
    // A number behind the format of its paragraph looks like that. Word puts them the other way round.
  } else if (word.word == kPublished) {
    isPublished_ = true;
  } else if (word.word != kUnhandled && !ApplyFormat(word, group.characters, group.paragraph) &&
             !TakeBreak(word.word) && !fonts_.Apply(word)) {
    ApplyToObject(word);
  }
}

bool Parser::ApplyFormat(const Token& word, CharacterState& characters, ParagraphState& paragraph) {
  if (word.word == kPlain) {
    characters = plainCharacters_;
  } else if (word.word == kPlainParagraph) {
    paragraph = plainParagraph_;
    formatter_.ForgetBorder();
  } else {
    return formatter_.Apply(word, characters) || formatter_.Apply(word, paragraph);
  }
  return true;
}

bool Parser::TakeBreak(Word word) {
  if (const char character = CharacterOf(word)) {
    AddText({character});
  } else if (word == kSection && !hasParagraphFormat_ && !Top().story->HasContent()) {
    // LibreOffice ends the last paragraph of a section as well.
  } else if (word == kParagraph && Top().paragraph.isDropCap && !Top().story->HasContent()) {
    hasParagraphFormat_ = false;  // it goes on
  } else if (word == kParagraph || word == kSection) {
    if (!dropCap_.empty()) AddText(std::exchange(dropCap_, {}));
    hasParagraphFormat_ = false;
    fonts_.EndWord();
    ShowsContent() ? Top().story->EndParagraph(CurrentParagraph()) : AddText({kLineEndByte});
  } else if (word == kPage) {
    Add({.code = TF_PAGE_BREAK});
  } else if (word >= kPageNumber && word <= kTime) {
    constexpr uint32_t kFirst = static_cast<uint32_t>(kPageNumber);
    if (isInHeader_)
      Add({.code = TF_GENERATE,
           .generated = flt::kGeneratedPageNumber + static_cast<uint32_t>(word) - kFirst});
  } else if (word == kNoteMark) {
    if (Top().story == &body_) noteMark_ = CurrentLook();
  } else if (word >= kCell && word <= kNestedRow) {
    if (!Top().isMuted && !Top().collected) TakeTableBreak(word);
  } else {
    return false;
  }
  return true;
}

void Parser::TakeTableBreak(Word word) {
  // Around a table in a table in a table LibreOffice ends the outermost cells too early.
  const bool isTooEarly = word == kCell && tokenCount_ == nestedCellEnd_ + 1;
  nestedCellEnd_ = word == kNestedCell || isTooEarly ? tokenCount_ : 0;
  if (isTooEarly) return;
  hasParagraphFormat_ = false;
  Story& story = *Top().story;
  if (word == kNestedCell || word == kNestedRow || Top().isInCell) {
    story.NoteNestedTable();
    word == kNestedCell || word == kCell ? AddText({kTabByte}) : story.EndParagraph(CurrentParagraph());
  } else {
    word == kCell ? story.EndCell(Top().paragraph) : story.EndRow();
  }
}

void Parser::ReadDestination(const Token& word) {
  if (word.word == kFontTable) {
    fonts_.ReadTable(tokens_);
  } else if (word.word == kColorTable) {
    formatter_.ReadColorTable(tokens_);
  } else if (word.word == kStyleSheet) {
    ReadStyleSheet();
  } else if (!ReadTextDestination(word) && !ReadObjectDestination(word)) {
    tokens_.SkipRest();
  }
}

// What a newer program has put into the body may be of use to a writer of RTF.
void Parser::SkipOptionalGroup(const Token& word) {
  const bool isPassedOn = word.word == kUnknown && word.opensGroup && receiver_.takesFragments &&
                          Top().story == &body_ && ShowsContent();
  const uint64_t start = word.offset;
  const size_t depth = tokens_.Depth();
  if (!tokens_.SkipRest() || !isPassedOn || !tokens_.IsAtEndOf(depth)) return;
  std::string fragment = "{\\*" + tokens_.BytesSince(start) + "}";
  if (fragment.find('\0') == std::string::npos)
    Add({.code = TFX_UNHANDLED_DATA, .text = std::move(fragment)});
}

bool Parser::ShowsText() {
  const Group& group = Top();
  return !group.isMuted && !group.characters.isDeleted &&
         !(group.isIndexEntry && group.characters.format.hidden);
}

Look Parser::CurrentLook() {
  return {Top().characters.Resolve(), Top().characters.style, Top().link};
}

ParagraphState Parser::CurrentParagraph() {
  ParagraphState state = Top().paragraph;
  state.isInTable |= Top().isInCell || state.isInNestedTable;
  return state;
}

void Parser::AddText(std::string text) {
  const Group& group = Top();
  if (text.empty() || !ShowsText()) return;
  if (group.collected) {
    *group.collected += platform::ToUtf8(text);
    return;
  }
  if (group.paragraph.isDropCap) {
    dropCap_ += text;
    return;
  }
  if (!group.isListText) text.insert(0, std::exchange(dropCap_, {}));
  // LibreOffice puts a blank before each number.
  if (group.isListText && !group.story->HasContent()) text.erase(0, text.find_first_not_of(' '));
  if (group.characters.isInCapitals) text = flt::FltToUpper(text, group.characters.format.charSet);
  if (!text.empty()) Add({.text = std::move(text)});
}

void Parser::Add(Item item) {
  if (!ShowsContent()) return;
  item.look = CurrentLook();
  AddToStory(std::move(item));
}

void Parser::AddToStory(Item&& item) {
  Top().story->Add(std::move(item), CurrentParagraph());
}

void Parser::Log(uint32_t message, flt::Inserts inserts) const {
  const tagFLTPOSINFO position = tokens_.Position();
  out_.FltLogMessage(message, &position, inserts);
}

void Parser::LogUnknown(const Token& word) {
  if (!Top().isMuted && logged_.insert(word.text).second) Log(msg::kUnknownCommand, {word.text});
}

}  // namespace rtf::reading
