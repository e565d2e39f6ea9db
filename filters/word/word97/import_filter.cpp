// The library `wd97in`, which contains the import filter for Word 97 and later.
#include "filters/word/word97/import_filter.h"

#include "filters/word/model/file_recognition.h"
#include "filters/word/word.enu.h"
#include "filters/word/word97/text_converter.h"

namespace word::modern {
namespace {

// Registers the filter and connects its entry points to the import. IsMyFile and GetOptionPages
// are exported through the macros at the end, together with the reader CFromWord97. Its Open
// creates the parsed document, and SendDocumentText then converts the text of that document.
constexpr tagFLTREGISTERTOOL kTools[] = {
    {FLTTYPE_FROM, "Word97", "", msg::kWord97, msg::kWord97Files, kRegisteredOptions}};

// The messages that code shared by the importers reports under general names, such as
// `unknownModifier`.
constexpr MessageIds kTexts{.opening = msg::kWord97Opening,
                            .fonts = msg::kWord97Fonts,
                            .styles = msg::kWord97Styles,
                            .information = msg::kWord97Information,
                            .damaged = msg::kWord97Damaged,
                            .unknownModifier = msg::kWord97UnknownModifier,
                            .unsupportedField = msg::kWord97UnsupportedField,
                            .badPictureField = msg::kWord97BadPictureField,
                            .pictureNotFound = msg::kWord97PictureNotFound,
                            .unreadableObject = msg::kWord97UnreadableObject,
                            .missingCharacters = msg::kWord97MissingCharacters,
                            .lostFormats = msg::kWord97LostFormats,
                            .noTemporaryFile = msg::kWord97NoTemporaryFile};

}  // namespace

CFromWord97::CFromWord97(const flt::FilterStartInfo& start) : DocumentImporter(start, kTexts) {}

// The stage is announced before the document is constructed, so that the status already shows it
// during that work.
std::unique_ptr<Document> CFromWord97::Open(ImportedDocumentStream& out) {
  out.BeginStage(kTexts.opening);
  out.SendStatus();
  return std::make_unique<ParsedDocument97>(out);
}

void CFromWord97::SendDocumentText(Import& import) {
  // The cast relies on Open, which creates no other kind of document.
  ListNumbering lists(static_cast<const ParsedDocument97&>(import.document));
  TextConverter97 story(import, lists, import.document.GetSubdocumentRange(kMainText), {});
  import.out.BeginStage(msg::kHeadersAndFooters);
  // Headers are sent before the text begins, by the same converter that sends the main text
  // afterwards.
  story.SendHeaders();
  import.out.BeginText();
  import.out.Send(TF_RECORD_NEW);
  story.SendStoryToWriter();
}

// Recognizes a file by kWord97Identifier alone.
ISMYFILE IsMyFile(const flt::FileCall& call) {
  return RecognizeFile(call.file, {kWord97Identifier});
}

std::vector<flt::OptionPage> GetOptionPages(const tagFLTOPTDATA& data) {
  return {MakeOptionPage(data, 140, 6143, {10170, 10171, 10172, 10173, 10174, 10175, 10176, 10177})};
}

}  // namespace word::modern

FLT_LIBRARY(word::modern::kTools)
FLT_READER(, word::modern::CFromWord97)
FLT_FILE_TEST(FromFlt, , word::modern::IsMyFile)
FLT_PAGES(FromFlt, , word::modern::GetOptionPages)
