// SgmlXform: uses the program OmniMark to convert SGML to a file that can be imported.
#include <filesystem>

#include "filters/text/text.enu.h"
#include "filters/text/transforms/external_program.h"
#include "platform/path.h"

namespace transforms {
namespace {

using namespace flt;

constexpr tagFLTREGISTERTOOL kTools[] = {
    {FLTTYPE_TRANSFORM, "OmniMark", nullptr, msg::kOmniMarkTransform, msg::kAllFiles, "{:IsMyFile=2}"}};
constexpr char kLocation[] = "OmniMark Location";

// A missing file sets its error code, which is checked after the comparison, so it never counts as
// up to date. Equal times don't either, because the input may have changed after the output was
// written.
bool IsUpToDate(const TransformCall& call) {
  std::error_code inputError, outputError;
  return std::filesystem::last_write_time(call.input, inputError) <
             std::filesystem::last_write_time(call.output, outputError) &&
         !inputError && !outputError;
}

std::string ListArguments(const TransformCall& call) {
  const auto option = [&](const char* name) { return FltOptGetStr(call.options, name); };
  std::string lines;
  const auto add = [&](const std::string& before, const std::string& value) {
    // Each argument is a line of its own, in quotes if it contains a space. A quote or line break
    // in the value would therefore split or end it too early.
    if (value.find_first_of("\"\r\n") != value.npos) {
      Messages(call.tool).FltLogMessage(msg::kNameWithQuote, {value});
      Fail(TFERR_GENERAL);
    }
    lines += before + (value.find(' ') == value.npos ? value : '"' + value + '"') + "\r\n";
  };
  const auto addFile = [&](const std::string& before, const std::string& path) {
    // An option that isn't set adds no line, instead of a switch without a value.
    if (!path.empty()) add(before, FullPath(path));
  };
  addFile("", option("SGML Declaration"));
  addFile("", option("SGML DTD"));
  addFile("", call.input);
  addFile("-s ", option("XOM"));
  addFile("-of ", call.output);
  addFile(option("Append To Log") == "Yes" ? "-alog " : "-log ", option("Error Log"));
  // The warning and limit switches are only passed together with an XOM file.
  if (option("XOM").empty()) return lines;
  if (option("Enable Warnings") == "Yes") add("-warning", "");
  if (!option("Limit").empty()) add("-limit ", option("Limit"));
  return lines;
}

int32_t Transform(const TransformCall& call) {
  if (FltOptGetStr(call.options, "Incremental Update") == "Yes" && IsUpToDate(call)) return 0;
  // The list is complete before the file is opened, so a refused value leaves no file behind. For
  // "out.tmf", the list goes to "out.arg" in the same folder.
  const std::string arguments = ListArguments(call), path = GiveNewExtension(FullPath(call.output), "arg");
  // The input may itself have the extension "arg", and writing the list would destroy it before
  // the program reads it.
  if (platform::ArePathsEquivalent(path, call.input)) {
    Messages(call.tool).FltLogMessage(msg::kWouldOverwriteSource, {path});
    return TFERR_GENERAL;
  }
  OutputFile file(call.tool);
  // The file must be closed before the program starts, so that the program finds the whole list.
  if (file.Open(path) || (file << arguments).Close()) return TFERR_GENERAL;
  return RunExternalProgram(call, kLocation, {"-argsfile", path});
}

// Names without a number continue from the one before, so `kFindLog` is 1010. A new name in
// between would shift those after it.
enum Control {
  kDeclaration = 1003,
  kDtd,
  kProgram,
  kFindDeclaration,
  kFindDtd,
  kFindProgram,
  kLog,
  kFindLog,
  kLimit = 1012,
  kWarnings = 1014,
  kAppend = 1016,
  kOmniMark = 1018,
  kFindOmniMark,
  kIncremental
};

// The option names must be the same as those that Transform and ListArguments read.
std::vector<OptionPage> Pages(const tagFLTOPTDATA& data) {
  const Messages texts(data.tool);
  return {{.dialog = 15000,
           .title = data.displayName,
           .help = 2114,
           .rows = {FileRow(kOmniMark, kFindOmniMark, kLocation, texts.GetString(msg::kOmniMarkPrograms)),
                    FileRow(kDeclaration, kFindDeclaration, "SGML Declaration",
                            texts.GetString(msg::kSgmlDeclarations)),
                    FileRow(kDtd, kFindDtd, "SGML DTD", texts.GetString(msg::kSgmlDtds)),
                    FileRow(kProgram, kFindProgram, "XOM", texts.GetString(msg::kOmniMarkSources)),
                    FileRow(kLog, kFindLog, "Error Log", texts.GetString(msg::kErrorLogs)),
                    TextRow(kLimit, "Limit"), YesNoRow(kAppend, "Append To Log"),
                    YesNoRow(kWarnings, "Enable Warnings"), YesNoRow(kIncremental, "Incremental Update")}}};
}

}  // namespace
}  // namespace transforms

FLT_LIBRARY(transforms::kTools)
FLT_TRANSFORM(OmniMark, transforms::Transform)
FLT_PAGES(Transform, OmniMark, transforms::Pages)
