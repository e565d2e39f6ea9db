// KvdXform: uses the program KVD to convert a document to a file that can be imported.
#include "filters/text/text.enu.h"
#include "filters/text/transforms/external_program.h"
#include "platform/code_page.h"

namespace transforms {
namespace {

using namespace flt;

constexpr tagFLTREGISTERTOOL kTools[] = {
    {FLTTYPE_TRANSFORM, "KVD", nullptr, msg::kKvdTransform, msg::kAllFiles}};
constexpr char kLocation[] = "KVD Location", kArgumentFile[] = "KVD Argument File";

int32_t Transform(const TransformCall& call) {
  const std::string file = FltOptGetStr(call.options, kArgumentFile);
  std::vector arguments{FullPath(call.input), FullPath(call.output),
                        "/f" + (file.empty() ? file : FullPath(file))};
  if (platform::EqualNoCase(FltOptGetStr(call.options, "Overwrite"), "Yes")) arguments.push_back("/o");
  return RunExternalProgram(call, kLocation, arguments);
}

enum Control { kProgram = 1000, kArguments, kOverwrite, kFindProgram = 1009, kFindArguments };

// If the option "Overwrite" is missing, its check box is cleared, because nothing is overwritten in this
// case.
std::vector<OptionPage> Pages(const tagFLTOPTDATA& data) {
  const Messages texts(data.tool);
  return {
      {.dialog = 101,
       .title = data.displayName,
       .help = 2120,
       .rows = {FileRow(kProgram, kFindProgram, kLocation, texts.GetString(msg::kKvdPrograms)),
                FileRow(kArguments, kFindArguments, kArgumentFile, texts.GetString(msg::kKvdArgumentFiles)),
                YesNoRow(kOverwrite, "Overwrite")}}};
}

}  // namespace
}  // namespace transforms

FLT_LIBRARY(transforms::kTools)
FLT_TRANSFORM(KVD, transforms::Transform)
FLT_PAGES(Transform, KVD, transforms::Pages)
