// The library `wd27in`, which contains the import filter for Word 2.0 to 95.
#include "filters/word/word95_and_earlier/import_filter.h"

#include "filters/word/model/file_recognition.h"
#include "filters/word/word.enu.h"
#include "filters/word/word95_and_earlier/text_converter.h"

namespace word::early {
namespace {

// The library has a single tool, which only imports.
constexpr tagFLTREGISTERTOOL kTools[] = {
    {FLTTYPE_FROM, "Word27", "", msg::kWord27, msg::kWord27Files, kRegisteredOptions}};

// The initializers must keep the order in which MessageIds declares its members; one that is left
// out still compiles, but gets its default value. `damaged` shares its message with the refusal of
// an unknown identifier in ParsedDocument27::ReadHeader.
constexpr MessageIds kTexts{.opening = msg::kWord27Opening,
                            .fonts = msg::kWord27Fonts,
                            .styles = msg::kWord27Styles,
                            .information = msg::kWord27Information,
                            .damaged = msg::kWord27NotRecognized,
                            .unknownModifier = msg::kWord27UnknownModifier,
                            .unsupportedField = msg::kWord27UnsupportedField,
                            .badPictureField = msg::kWord27BadPictureField,
                            .pictureNotFound = msg::kWord27PictureNotFound,
                            .unreadableObject = msg::kWord27UnreadableObject,
                            .missingCharacters = msg::kWord27MissingCharacters,
                            .lostFormats = msg::kWord27LostFormats,
                            .noTemporaryFile = msg::kWord27NoTemporaryFile};

}  // namespace

CFromWord27::CFromWord27(const flt::FilterStartInfo& start) : DocumentImporter(start, kTexts) {}

// The constructor does all the parsing. Its exceptions pass through to the caller, so the result
// is never null.
std::unique_ptr<Document> CFromWord27::Open(ImportedDocumentStream& out) {
  return std::make_unique<ParsedDocument27>(out);
}

// The text and its first record must be started before the converter runs, because its output goes
// into them.
void CFromWord27::SendDocumentText(Import& import) {
  import.out.BeginText();
  import.out.Send(TF_RECORD_NEW);
  TextConverter27(import, import.document.GetSubdocumentRange(kMainText), {}).SendStoryToWriter();
}

// ParsedDocument27::ReadHeader accepts the same two identifiers, so a new one has to be added in
// both places.
ISMYFILE IsMyFile(const flt::FileCall& call) {
  return RecognizeFile(call.file, {kWord2Identifier, kWord6Identifier});
}

std::vector<flt::OptionPage> GetOptionPages(const tagFLTOPTDATA& data) {
  return {MakeOptionPage(data, 128, 5133, {10068, 10074, 10070, 10069, 10073, 10071, 10072, 10014})};
}

}  // namespace word::early

// The macros are used outside the namespace, so the names must be qualified.
FLT_LIBRARY(word::early::kTools)
FLT_READER(, word::early::CFromWord27)
FLT_FILE_TEST(FromFlt, , word::early::IsMyFile)
FLT_PAGES(FromFlt, , word::early::GetOptionPages)
