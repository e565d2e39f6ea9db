#include "filters/rtf/writing/style_sheet.h"

#include <algorithm>

#include "filters/kit/style_and_object_name_generator.h"
#include "platform/code_page.h"

namespace rtf {
namespace {

bool IsNormalLevel(StyleKind kind, std::string_view name) {
  return kind == StyleKind::kLevel && (name.empty() || name == "Normal Level");
}

bool IsForParagraphs(StyleKind kind) {
  return kind == StyleKind::kLevel || kind == StyleKind::kParagraph;
}

}  // namespace

StyleSheet::StyleSheet() {
  Add(StyleKind::kLevel, "Normal");
}

void StyleSheet::DefineStyle(StyleKind kind, std::string_view name, const tagFLTCHARPARADEF& definition) {
  Style* style = &styles_.front();
  if (!IsNormalLevel(kind, name)) {
    if (Find(kind, name)) return;
    style = &Add(kind, std::string(name));
    byName_[{kind, std::string(name)}] = style;
    if (kind == StyleKind::kLevel) style->outlineNumber = std::min(levelCount_++, kBodyText);
  }
  if (definition.charFormat) style->characters = *definition.charFormat;
  if (definition.paraFormat) style->paragraph = *definition.paraFormat;
}

const Style* StyleSheet::Find(StyleKind kind, std::string_view name) const {
  if (IsNormalLevel(kind, name)) return &GetNormalStyle();
  const auto found = byName_.find({kind, std::string(name)});
  return found == byName_.end() ? nullptr : found->second;
}

void StyleSheet::Write(RtfTextBuffer& out, FormattingWriter& formats) const {
  out.Open().Word("stylesheet");
  for (const Style& style : styles_) {
    if (IsForParagraphs(style.kind)) {
      formats.WriteParagraphFormat(out.EndLine().Open().Word("s", style.number), style.paragraph);
      if (style.outlineNumber < kBodyText || flt::GetHeadingLevel(style.name))
        out.Word("outlinelevel", style.outlineNumber);
    } else {
      out.EndLine().Open().Symbol('*').Word("cs", style.number).Word("additive");
    }
    formats.WriteStyleCharacterFormat(out, style.characters);
    out.Name(style.name).EndEntry().Close();
  }
  out.Close();
}

Style& StyleSheet::Add(StyleKind kind, std::string name) {
  constexpr const char* kSuffixes[] = {":Level", ":Para", ":Char", ":Field", ":Pen", ":Link"};
  while (!usedNames_.insert(platform::ToLower(name)).second) name += kSuffixes[static_cast<size_t>(kind)];
  return styles_.emplace_back(Style{styles_.size(), kind, std::move(name), {}, {}});
}

}  // namespace rtf
