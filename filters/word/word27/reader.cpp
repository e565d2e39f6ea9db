// Wd27In.
#include "filters/word/word27/reader.h"

#include "filters/word/model/recognition.h"
#include "filters/word/word27/story.h"

namespace word::early {
namespace {

constexpr tagFLTREGISTERTOOL kTools[] = {{FLTTYPE_FROM, "Word27", "", 570, 584, kRegisteredOptions}};

// The designators have to follow the order in which the members of Texts are declared. A member
// that is left out still compiles, but has only its default value.
constexpr Texts kTexts{.opening = 5128,
                       .fonts = 5129,
                       .styles = 5130,
                       .information = 5131,
                       .damaged = 5122,
                       .unknownModifier = 5127,
                       .unsupportedField = 5125,
                       .badPictureField = 5134,
                       .pictureNotFound = 5126,
                       .unreadableObject = 5135,
                       .missingCharacters = 5136,
                       .lostFormats = 5138,
                       .noTemporaryFile = 5137};

}  // namespace

CFromWord27::CFromWord27(const flt::FilterStart& start) : Reader(start, kTexts) {}

// The constructor reads the file and throws when it is refused, so the result is never null.
std::unique_ptr<Document> CFromWord27::Open(Output& out) {
  return std::make_unique<Document27>(out);
}

// The text and its first record are begun before the story is told, since the story's output goes
// into them.
void CFromWord27::SendText(Import& import) {
  import.out.BeginText();
  import.out.Send(TF_RECORD_NEW);
  Story27(import, import.document.RangeOf(kMainText), {}).Tell();
}

// Word 95 has no identifier of its own here: it is covered by that of Word 6.0.
ISMYFILE IsMyFile(const flt::FileCall& call) {
  return Recognise(call.file, {kWord2Identifier, kWord6Identifier});
}

std::vector<flt::OptionPage> DescribePages(const tagFLTOPTDATA& data) {
  return {MakeOptionPage(data, 128, 5133, {10068, 10074, 10070, 10069, 10073, 10071, 10072, 10014})};
}

}  // namespace word::early

// These stand outside the namespace, so they need qualified names.
FLT_LIBRARY(word::early::kTools)
FLT_READER(, word::early::CFromWord27)
FLT_FILE_TEST(FromFlt, , word::early::IsMyFile)
FLT_PAGES(FromFlt, , word::early::DescribePages)
