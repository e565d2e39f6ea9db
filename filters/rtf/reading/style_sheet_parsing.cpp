// The part of Parser that reads the style sheet.
#include "filters/kit/style_and_object_name_generator.h"
#include "filters/rtf/reading/parser.h"

namespace rtf::reading {

struct Parser::StyleEntry {
  int32_t number = 0;
  StyleKind kind = StyleKind::kParagraph;
  CharacterState characters;
  ParagraphState paragraph;
  std::string name;
};

void Parser::ReadStyleSheet() {
  const size_t depth = tokens_.GetGroupDepth();
  StyleEntry entry;
  std::vector<std::pair<const Style*, StyleKind>> newStyles;
  const auto restart = [&] {
    formatter_.ResetBorder();
    entry = {};
  };
  const auto finishEntry = [&] {
    if (const Style* const style = AddStyle(entry)) newStyles.emplace_back(style, entry.kind);
    restart();
  };
  while (const Token* token = tokens_.NextTokenInGroup(depth)) {
    const bool isForeign = token->kind == Token::Kind::kWord && !token->IsWord(Word::kCharStyle) &&
                           (token->IsWord(Word::kOtherStyle) ||
                            (token->opensGroup && (token->isOptional || token->IsWord(Word::kUnknown) ||
                                                   IsDestination(token->word))));
    if (tokens_.GetGroupDepth() > depth + 1 || (isForeign && tokens_.GetGroupDepth() > depth)) {
      if (tokens_.GetGroupDepth() == depth + 1) restart();
      tokens_.SkipRestOfGroup();
      tokens_.Next();
    } else if (token->kind == Token::Kind::kWord) {
      ProcessStyleWord(*token, entry);
    } else if (token->IsText()) {
      // The name of a style ends with a semicolon. If the style has a group of its own, this is the last
      // semicolon in the group, so the name itself can contain others.
      for (const char32_t code : fonts_.DecodeText(*token, nullptr)) platform::AppendUtf8(code, &entry.name);
      if (tokens_.GetGroupDepth() == depth && entry.name.find(';') != std::string::npos) finishEntry();
    } else if (token->kind == Token::Kind::kClose) {
      finishEntry();
    }
  }
  formatter_.ResetBorder();
  BeginFirstRecord();
  for (const auto& [number, style] : headingStyles_)
    style->isLevel = levels_.HasFormat(number) && !levels_.HasParagraphStyle(style->name);
  if (options_.definesStyles)
    for (const auto& [style, kind] : newStyles)
      if (!style->isLevel) SendStyle(*style, kind);
  plainParagraph_.style = FindStyle(0, StyleKind::kParagraph);
  for (Group& group : groups_) {
    group.characters = plainCharacters_;
    group.paragraph = plainParagraph_;
  }
}

void Parser::ProcessStyleWord(const Token& word, StyleEntry& entry) {
  if (word.word == Word::kParaStyle || word.word == Word::kCharStyle) {
    entry.number = word.number;
    entry.kind = word.word == Word::kParaStyle ? StyleKind::kParagraph : StyleKind::kCharacter;
    // Paragraph styles are based on the normal style, like the text. LibreOffice relies on this, and doesn't
    // repeat the font and its size in every style.
    if (entry.kind == StyleKind::kParagraph) entry.characters = plainCharacters_;
  } else if (word.word == Word::kUnknown) {
    LogUnknownWord(word);
  } else {
    ApplyFormat(word, entry.characters, entry.paragraph);
  }
}

// Returns null if the style has no name or its number is already in use.
Style* Parser::AddStyle(const StyleEntry& entry) {
  const std::string given = entry.name.substr(0, entry.name.rfind(';'));
  std::string name = ToName(given);
  if (name.empty() || styles_.contains({entry.number, entry.kind})) return nullptr;
  // Long names are shortened, and infobases ignore the case of names. If this makes the names of two styles
  // identical, the second name gets the prefix "2". It must not depend on the document, because otherwise,
  // each imported document would add another style.
  for (int32_t number = 2; !styleNames_.emplace(platform::ToUpper(name), entry.kind).second; ++number)
    name = ToName(std::to_string(number) + ' ' + given);
  Style& style = styles_[{entry.number, entry.kind}];
  style = {name, entry.characters.GetFormat(), entry.paragraph.GetFormat(formatter_.GetDefaultTabWidth())};
  style.characters.dropForeignCharacterSet();
  if (entry.kind == StyleKind::kCharacter) {
    style.isRejected = flt::IsListLabelStyle(given);
    return &style;
  }
  if (const int32_t heading = flt::GetHeadingLevel(given)) style.outlineNumber = heading - 1;
  if (entry.paragraph.outlineNumber >= 0) style.outlineNumber = entry.paragraph.outlineNumber;
  if (!IsNormalStyle(name)) {
    headingStyles_.emplace(style.outlineNumber, &style);
  } else if (options_.definesStyles) {
    plainCharacters_ = entry.characters;
    normalParagraph_ = style.paragraph;
    normalParagraph_.tabCount = 0;
    plainParagraph_.normal = &normalParagraph_;
  }
  return &style;
}

void Parser::SendStyle(const Style& style, StyleKind kind) const {
  if (style.isRejected) return;
  if (kind == StyleKind::kCharacter) {
    const tagFLTCHARDEF definition{.charFormat = &style.characters};
    out_.Send(TF_DEFINE_CHAR_STYLE, style.name.c_str(), &definition);
    out_.Send(TF_DEFINE_LINK_STYLE, style.name.c_str(), &definition);
    return;
  }
  tagFLTCHARPARADEF definition{.charFormat = &style.characters, .paraFormat = &style.paragraph};
  out_.Send(TF_DEFINE_PARA_STYLE, style.name.c_str(), &definition);
  if (!IsNormalStyle(style.name)) return;
  definition.paraFormat = &normalParagraph_;
  out_.Send(TF_DEFINE_LEVEL_STYLE, levels_.GetNormalLevelName().c_str(), &definition);
}

// Returns the style with this number or, if there is none, the style with the next lower number. If the
// latter is of the wrong kind, the result depends on `kind`. For a character style, it is null. For a
// paragraph style, it is paragraph style 0, or null if that style doesn't exist.
Style* Parser::FindStyle(int32_t number, StyleKind kind) {
  auto found = styles_.upper_bound({number, kind});
  if (found != styles_.begin() && (--found)->first.second == kind) return &found->second;
  const bool takesFirst = kind == StyleKind::kParagraph && !styles_.empty() &&
                          styles_.begin()->first == std::pair(0, StyleKind::kParagraph);
  return takesFirst ? &styles_.begin()->second : nullptr;
}

bool Parser::IsStyleUsedOnce(std::string_view name) const {
  const std::string storedName = ToName(name);
  return std::ranges::any_of(styles_, [&](const auto& entry) {
    const auto& [number, kind] = entry.first;
    const auto count = survey_.paragraphCounts.find(number);
    return kind == StyleKind::kParagraph && platform::EqualNoCase(entry.second.name, storedName) &&
           count != survey_.paragraphCounts.end() && count->second == 1;
  });
}

}  // namespace rtf::reading
