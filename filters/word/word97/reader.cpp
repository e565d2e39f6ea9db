// Wd97In.
#include "filters/word/word97/reader.h"

#include "filters/word/model/recognition.h"
#include "filters/word/word97/story.h"

namespace word::modern {
namespace {

constexpr tagFLTREGISTERTOOL kTools[] = {{FLTTYPE_FROM, "Word97", "", 637, 643, kRegisteredOptions}};

// The initializers must stay in the order in which Texts declares its members, or the code doesn't
// compile.
constexpr Texts kTexts{.opening = 6138,
                       .fonts = 6139,
                       .styles = 6140,
                       .information = 6141,
                       .damaged = 5406,
                       .unknownModifier = 5386,
                       .unsupportedField = 5399,
                       .badPictureField = 5401,
                       .pictureNotFound = 5400,
                       .unreadableObject = 5414,
                       .missingCharacters = 5415,
                       .lostFormats = 5416,
                       .noTemporaryFile = 5396};

}  // namespace

CFromWord97::CFromWord97(const flt::FilterStart& start) : Reader(start, kTexts) {}

// Announces the stage and sends the status before the document is built, so both are out by the
// time the constructor of Document97 runs.
std::unique_ptr<Document> CFromWord97::Open(Output& out) {
  out.BeginStage(kTexts.opening);
  out.SendStatus();
  return std::make_unique<Document97>(out);
}

void CFromWord97::SendText(Import& import) {
  constexpr uint32_t kHeadersStage = 6137;
  // The cast is unchecked and relies on Open, which creates a Document97. The lists are declared
  // before the story because it keeps a reference to them and must not outlive them.
  Lists lists(static_cast<const Document97&>(import.document));
  Story97 story(import, lists, import.document.RangeOf(kMainText), {});
  import.out.BeginStage(kHeadersStage);
  // The headers go out before BeginText and TF_RECORD_NEW, so they precede the record that is
  // opened here for the main text.
  story.TellHeaders();
  import.out.BeginText();
  import.out.Send(TF_RECORD_NEW);
  story.Tell();
}

ISMYFILE IsMyFile(const flt::FileCall& call) {
  return Recognise(call.file, {kWord97Identifier});
}

std::vector<flt::OptionPage> DescribePages(const tagFLTOPTDATA& data) {
  return {MakeOptionPage(data, 140, 6143, {10170, 10171, 10172, 10173, 10174, 10175, 10176, 10177})};
}

}  // namespace word::modern

FLT_LIBRARY(word::modern::kTools)
FLT_READER(, word::modern::CFromWord97)
FLT_FILE_TEST(FromFlt, , word::modern::IsMyFile)
FLT_PAGES(FromFlt, , word::modern::DescribePages)
