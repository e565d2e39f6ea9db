/*
 * Sends an opened Word document to the writer in a fixed order: styles, revision fields, document
 * information, then the text. `Parse` gets the document from the virtual `Open`, joins it with the
 * options in an `Import` and hands that to the free functions here, which keep no state between
 * calls. The text itself is left to `SendDocumentText`, which the options can skip.
 */
#include "filters/word/conversion/document_importer.h"

#include "common/exception.h"
#include "filters/kit/style_and_object_name_generator.h"

namespace word {
namespace {

void DefineParagraphStyle(const Import& import, const Style& style) {
  const Document& document = import.document;
  flt::CFltChar characters = ConvertChp(style.chp, document.fonts, document.generation);
  characters.dropForeignCharacterSet();
  const flt::CFltPara paragraph = ConvertPap(style.pap, document.generation);
  tagFLTCHARPARADEF definition{.charFormat = &characters, .paraFormat = &paragraph};
  // The default style of a new document is sent without a name and doesn't need one. In an older
  // document it takes the second branch, where an empty name means that it isn't defined.
  if (style.isDefault && document.generation == Generation::kNew) {
    definition.mode = FLTDEF_KEEP;
    import.out.Send(TF_DEFINE_LEVEL_STYLE, nullptr, &definition);
  } else if (!style.name.empty()) {
    const bool isLevel =
        (style.isDefault || document.IsHeadingStyle(style)) && import.options.headingsAreLevels;
    import.out.Send(isLevel ? TF_DEFINE_LEVEL_STYLE : TF_DEFINE_PARA_STYLE, style.name.c_str(), &definition);
  }
}

void DefineCharacterStyle(const Import& import, const Style& style) {
  if (style.name.empty() || flt::IsListLabelStyle(style.name) ||
      (style.isDefault && !import.options.keepsDefaultFontStyle))
    return;
  flt::CFltChar format = ConvertChp(style.chp, import.document.fonts, import.document.generation);
  format.dropForeignCharacterSet();
  const tagFLTCHARDEF definition{.charFormat = &format};
  import.out.Send(TF_DEFINE_CHAR_STYLE, style.name.c_str(), &definition);
}

// Defines the styles in the order of their heading depth, because the order of the definitions determines the
// rank of the levels.
void DefineStyles(const Import& import) {
  // Styles of equal depth keep their order in the document. A style whose `heading` exceeded
  // `kMaxHeading` would not be defined.
  for (uint32_t heading = 0; heading <= kMaxHeading; ++heading) {
    for (const Style& style : import.document.styles) {
      if (style.heading != heading) continue;
      if (style.kind == Style::kParagraph) DefineParagraphStyle(import, style);
      if (style.kind == Style::kCharacter) DefineCharacterStyle(import, style);
    }
  }
}

void DefineRevisionFields(const Import& import) {
  constexpr uint32_t kRed = 0xFF;
  flt::CFltChar format;
  format.setDefault();
  const tagFLTCHARDEF definition{.mode = FLTDEF_KEEP, .charFormat = &format};
  import.out.Send(TF_DEFINE_FIELD, kInsertedField, &definition);
  // `definition` points to `format`, so these changes reach the next message without a new
  // definition. They must come after the field for inserted text has been sent.
  if (import.document.generation == Generation::kNew) format.setStrikeout(1);
  format.setHidden(1);
  format.setFgColorRaw(kRed);
  import.out.Send(TF_DEFINE_FIELD, kDeletedField, &definition);
}

void SendInformation(const Import& import) {
  enum : size_t { kTitle = 2, kSubject = 3, kRemark = 5, kAuthor = 6 };
  constexpr std::pair<size_t, TFCODE> kResources[] = {
      {kAuthor, TF_AUTHOR}, {kRemark, TF_REMARK}, {kSubject, TF_SUBJECT}};
  ImportedDocumentStream& out = import.out;
  std::vector<std::string> strings = import.document.information;
  // Pads a short list with empty strings, so that every index used below exists. Empty entries are
  // then skipped.
  strings.resize(kAuthor + 1);
  if (import.options.useTitle && import.document.generation == Generation::kNew && !strings[kTitle].empty())
    out.Send(TF_TITLE, strings[kTitle].c_str(), FLTDEF_KEEP);
  for (const auto& [index, code] : kResources) {
    // If the writer answers the opening code with anything but 0, neither the text nor the end
    // code is sent.
    if (strings[index].empty() || out.Send(code, nullptr, FLTDEF_KEEP) != 0) continue;
    out.Write(flt::ToSingleLine(strings[index]));
    out.Send(TF_END_RESOURCE);
  }
  out.Send(TF_ENDALL_INFO_RES);
}

void SendDefinitions(const Import& import) {
  ImportedDocumentStream& out = import.out;
  out.BeginStage(out.GetMessageIds().styles);
  out.SendStatus();
  if (!import.options.noStyleDefinitions) {
    DefineStyles(import);
    if (import.options.revisions) DefineRevisionFields(import);
  }
  out.BeginStage(out.GetMessageIds().information);
  out.SendStatus(kPercentBeforeText);
  SendInformation(import);
}

}  // namespace

int32_t DocumentImporter::Parse(const std::string& path) {
  // Declared outside the `try` block because the handler and `FinishDocument` still need it.
  ImportedDocumentStream out(*this, texts_, path);
  try {
    const std::unique_ptr<Document> document = Open(out);
    Import import(*document, options_);
    SendDefinitions(import);
    if (!options_.stylesOnly) SendDocumentText(import);
  } catch (const common::DamagedBytes&) {
    out.Fail(TFERR_FILE, texts_.damaged);
  }
  out.FinishDocument();
  return 0;
}

}  // namespace word
