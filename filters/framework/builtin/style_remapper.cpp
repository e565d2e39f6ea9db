// Each section of the options converts styles to one kind of item. "style=target" specifies the name of the
// new item. Codes in angle brackets can be used instead of a name:
//
//   <GR:group>        adds records with this style to a group
//   <CR>, <HR>, <PB>  from this style on, writes a line, paragraph or page break instead of each new record
#include <utility>

#include "filters/framework/builtin/filters_and_build_steps.h"
#include "platform/code_page.h"

namespace framework {

// A kind of item to which styles can be converted: its section in the options, and the codes that replace the
// codes for a paragraph or character style.
struct Remapper::Kind {
  std::string_view section;
  TFCODE definePara, defineChar, applyPara, applyChar, endChar;
};

namespace {

constexpr Remapper::Kind kKinds[] = {
    {"Special Styles", TF_NONE, TF_NONE, TF_NONE, TF_NONE, TF_NONE},
    {Remapper::kLevelSection, TF_DEFINE_LEVEL_STYLE, TF_DEFINE_LEVEL_STYLE, TF_APPLY_LEVEL, TF_APPLY_LEVEL,
     TF_NONE},
    {"Highlighters", TF_DEFINE_PARA_STYLE, TF_DEFINE_PEN, TF_PARA_STYLE, TF_PEN, TF_END_PEN},
    {"Paragraph Styles", TF_DEFINE_PARA_STYLE, TF_DEFINE_PARA_STYLE, TF_PARA_STYLE, TF_PARA_STYLE, TF_NONE},
    {"Field Styles", TF_DEFINE_PARA_STYLE, TF_DEFINE_FIELD, TF_PARA_STYLE, TF_FIELD, TF_END_FIELD},
};
constexpr const Remapper::Kind& kLevels = kKinds[1];
constexpr size_t kMaxNameLength = 127;

void SkipBlanks(std::string_view& text) {
  text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
}

bool AcceptPrefix(std::string_view& text, std::string_view word) {
  if (!platform::EqualNoCase(text.substr(0, word.size()), word)) return false;
  text.remove_prefix(word.size());
  return true;
}

std::string ReadGroupName(std::string_view& text) {
  const auto isNameCharacter = [](char c) {
    return platform::IsAlphanumeric(c) || c == ' ' || c == '@' || c == '_' || c == '`' || uint8_t(c) >= 0xC0;
  };
  std::string name;
  SkipBlanks(text);
  const bool isQuoted = AcceptPrefix(text, "\"");
  for (; !text.empty(); text.remove_prefix(1)) {
    if (isQuoted ? AcceptPrefix(text, "\"") && !text.starts_with('"') : !isNameCharacter(text[0])) break;
    name += text[0];
  }
  return name.substr(0, kMaxNameLength);
}

}  // namespace

std::string Remapper::GetLevelSection(size_t number) {
  return std::string(kLevelSection) + "\\" + std::to_string(number);
}

flt::OptionEntries Remapper::ReadOrderedLevels(const tagFLTOPTREAD* options) {
  flt::OptionEntries levels;
  if (!flt::FltOptGetInt(options, kUsesLevelsOption, 1)) return levels;
  for (flt::OptionEntries entries;
       !(entries = flt::FltOptGetEntries(options, GetLevelSection(levels.size()))).empty();) {
    levels.push_back(entries.front());
  }
  return levels;
}

Remapper::Remapper(const flt::FilterStartInfo& start) : ChainFilter(start) {
  for (const auto& [style, level] : ReadOrderedLevels(start.options)) {
    unsentLevels_.push_back((level.empty() ? style : level).substr(0, kMaxNameLength));
    mappings_.emplace(platform::ToLower(style), Mapping{&kLevels, unsentLevels_.back()});
  }
  for (const Kind& kind : kKinds) {
    for (const flt::OptionEntry& entry : flt::FltOptGetEntries(start.options, kind.section)) Add(kind, entry);
  }
}

void Remapper::Add(const Kind& kind, const flt::OptionEntry& entry) {
  std::string_view text = entry.text;
  SkipBlanks(text);
  Mapping mapping{
      &kind, (text.empty() || text.starts_with('<') ? entry.name : entry.text).substr(0, kMaxNameLength)};
  while (AcceptPrefix(text, "<")) {
    if (AcceptPrefix(text, "GR:")) {
      mapping.group = ReadGroupName(text);
    } else if (const std::string code = platform::ToUpper(text.substr(0, 3));
               code == "CR>" || code == "HR>" || code == "PB>") {
      mapping.recordBreak = code == "CR>" ? TF_END_LINE : code == "HR>" ? TF_END_PARA : TF_PAGE_BREAK;
    }
    text.remove_prefix(std::min(text.find('>'), text.size()));
    AcceptPrefix(text, ">");
    SkipBlanks(text);
  }
  mappings_.emplace(platform::ToLower(entry.name), std::move(mapping));
}

int32_t Remapper::WriteCode(const flt::Code& code) {
  // Send the levels before the first code. The constructor can't do this, because no output is open when it
  // runs.
  for (const std::string& level : std::exchange(unsentLevels_, {}))
    flt::Check(next_(TF_ADD_LEVEL, level.c_str()));
  if (!(flt::GetCodeInfo(code.code).classes & TFCLASS_STYLE_NAME) || !code.data) return next_(code);
  const auto found = mappings_.find(platform::ToLower(code.Name()));
  return found == mappings_.end() ? next_(code) : RemapStyle(code, found->second);
}

int32_t Remapper::RemapStyle(const flt::Code& code, const Mapping& mapping) {
  const Kind& kind = *mapping.kind;
  const auto send = [&](TFCODE instead) { return next_(instead, mapping.target.c_str(), code.number); };
  if (code.code == TF_DEFINE_PARA_STYLE) return send(kind.definePara);
  if (code.code == TF_DEFINE_CHAR_STYLE) return send(kind.defineChar);
  const bool ends = code.code == TF_END_CHAR_STYLE;
  if (mapping.recordBreak)
    flt::Check(next_(TF_REMAP_RECORD_NEW, nullptr, ends ? TF_NONE : mapping.recordBreak));
  if (ends) return send(kind.endChar);
  if (!mapping.group.empty()) flt::Check(next_(TF_GROUP, mapping.group.c_str()));
  return send(code.code == TF_PARA_STYLE ? kind.applyPara : kind.applyChar);
}

}  // namespace framework
