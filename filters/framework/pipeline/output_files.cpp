// Opens, splits and closes the files of a To filter (export filter), and runs transforms on them.
#include <algorithm>
#include <utility>

#include "filters/framework/pipeline/filter_session.h"
#include "filters/framework/pipeline/overwrite_confirmation.h"
#include "filters/framework/pipeline/preprocessing_of_files.h"
#include "filters/framework/strings.enu.h"
#include "filters/kit/character_and_paragraph_formats.h"
#include "filters/kit/file_overwrite_protection.h"
#include "filters/kit/strings.enu.h"
#include "platform/code_page.h"
#include "platform/file.h"
#include "platform/path.h"

using namespace framework;
using flt::ToStringView;

namespace framework {
namespace {

std::vector<AttachedTool> ListTransforms(FilterSession& session) {
  const Link<tagFLTTOINFO>& writer = *session.writer;
  return writer.key ? ListAttachedTools(session.tool, FLTTYPE_TRANSFORM, &*writer.key, writer.optionString)
                    : std::vector<AttachedTool>{};
}

std::string MakeFullPath(const std::string& path) {
  std::string full;
  return platform::GetFullPath(path, &full) ? full : path;
}

int32_t FailWithFileError(const FilterSession& session, int error) {
  const flt::Messages messages(session.tool);
  return messages.FailWithReason(TFERR_FILE, messages.FileErrorText(error));
}

int32_t GetTemporaryPath(FilterSession& session, const std::string& path, std::string* temporaryPath) {
  const int error = session.output.draft.AddFile(path, temporaryPath);
  return error ? FailWithFileError(session, error) : 0;
}

int32_t CallOpen(FilterSession& session, std::string path) {
  const tagFLTTOINFO& writer = session.writer->info;
  if (!writer.open) return 0;
  if (writer.mode != FLTMODE_STREAM) return writer.open(writer.instance, path.data());
  std::string temporaryPath;
  if (const int32_t result = GetTemporaryPath(session, path, &temporaryPath)) return result;
  int error = 0;
  session.output.stream = flt::CreateOutputStream(session.tool, temporaryPath, &error, path);
  if (!session.output.stream) return FailWithFileError(session, error);
  return writer.open(writer.instance, session.output.stream.get());
}

void DropOutput(Output& output) {
  output.stream.reset();
  if (!output.temporaryPath.empty()) platform::DeleteFile(std::exchange(output.temporaryPath, {}));
}

// Notifies the reader that an output has been opened. In an export, the reader then sends all definitions,
// such as styles. The result isn't checked here: if this fails, the reader returns the error again when the
// output is closed.
void NotifyOutputOpened(FilterSession& session, char* file) {
  session.output.isOpen = true;
  TavFlt_RequestFromFilter(&session, FLTREQUEST_OUTPUT_OPENED, file, 0);
}

void BeginOutput(FilterSession& session) {
  ++session.outputCounter;
  session.lastOperation = Operation(session.tool);
  session.lastOperationResult = 0;
}

int32_t Open(FilterSession& session, std::string name) {
  Output& output = session.output;
  if (!session.writer) return TFERR_NO_TO_FILTER;
  if (output.isOpen) return TFERR_PARAMETER;
  if (!output.firstName) output.firstName = name;
  session.outputName = name;
  const bool hasTransforms = !ListTransforms(session).empty();
  std::string written = hasTransforms ? flt::GiveNewExtension(name, "TR0") : name;
  // The file that the user has chosen may be a symbolic link, but further output files must not be reached
  // through links. Check this first, because the writer would follow a link when it opens the file.
  int32_t result = platform::FindSymbolicLink(name, *output.firstName).empty()
                       ? 0
                       : FailWithFileError(session, platform::kIsLink);
  // The draft treats the first file that is added to it as the one that the user has chosen. So add the final
  // file before the writer adds an intermediate one.
  if (!result && hasTransforms) result = GetTemporaryPath(session, name, &output.temporaryPath);
  if (!result) result = CallOpen(session, written);
  if (!result && hasTransforms) result = GetTemporaryPath(session, written, &output.temporaryPath);
  if (result) {
    DropOutput(output);
    output.draft.Discard();
    return result;
  }
  output.fullNames.insert(MakeFullPath(name));
  NotifyOutputOpened(session, written.data());
  if (!written.empty()) flt::Messages(session.tool).FltLogMessage(msg::kOpensFile, {written});
  return 0;
}

int32_t TransformOutput(FilterSession& session) {
  const Operation operation(session.tool);
  std::string temporaryPath;
  int32_t result = GetTemporaryPath(session, session.outputName, &temporaryPath);
  if (!result)
    result = FileTransformChain(session.tool, session.output.temporaryPath)
                 .Run(ListTransforms(session), temporaryPath);
  // The writer's output was only the source of the transforms. Like all sources of transforms, it is kept,
  // unless something has failed in this session.
  if (result == 0 && !session.hasFailed) session.output.temporaryPath.clear();
  return operation.LogIfFailed(result > 0 ? TFERR_GENERAL : result, msg::kNoTransformOutput,
                               session.outputName);
}

// Closes the writer. Returns the first negative result that the reader, the chain filters or the writer has
// returned. A positive result from the writer is only logged.
int32_t CloseWriter(FilterSession& session) {
  const std::string reason = session.tool->reason;
  const Operation operation(session.tool);
  const tagFLTTOINFO& writer = session.writer->info;
  const int32_t results[] = {
      std::min(TavFlt_RequestFromFilter(&session, FLTREQUEST_OUTPUT_CLOSING, nullptr, 0), 0),
      session.chain.IsEmpty() ? 0 : std::min(session.chain.GetFirstSink()(TF_NONE), 0),
      writer.close ? writer.close(writer.instance) : 0};
  session.output.isOpen = false;
  session.output.stream.reset();

  const int32_t* failed = std::ranges::find_if(results, [](int32_t result) { return result != 0; });
  if (failed == std::end(results)) return 0;
  if (session.tool->reason.empty()) session.tool->reason = reason;
  const bool isRepeated = session.lastOperation.HasLoggedFailure() &&
                          (session.lastOperationResult == 0 || session.lastOperationResult == *failed);
  return std::min(
      isRepeated ? *failed : operation.LogIfFailed(*failed, msg::kCannotCloseFile, session.outputName), 0);
}

int32_t Close(FilterSession& session) {
  if (!session.writer)
    return Operation(session.tool).LogIfFailed(TFERR_NO_TO_FILTER, msg::kCannotCloseFile, "");
  if (!session.output.isOpen) return std::exchange(session.output.splitFailure, 0);
  int32_t result = CloseWriter(session);
  if (result == 0 && !session.output.temporaryPath.empty()) result = TransformOutput(session);
  DropOutput(session.output);
  return result;
}

// Keeps an incomplete output in a separate folder next to the final path. If the source was a damaged
// infobase, this may be all that is left of it.
void KeepIncompleteOutput(FilterSession& session) {
  const flt::Messages messages(session.tool);
  const std::string name = flt::GiveNewExtension(platform::GetFileName(*session.output.firstName), "");
  session.keptOutputFolder = session.output.draft.KeepInFolder(
      common::FormatPrintf(platform::ToUtf8(messages.GetString(msg::kIncomplete)), {name}));
  if (!session.keptOutputFolder.empty())
    messages.FltLogMessage(msg::kPartialOutputKept, {session.keptOutputFolder});
}

int32_t CommitOutput(FilterSession& session) {
  const std::string chosenPath = MakeFullPath(session.output.firstName.value_or(session.outputName));
  std::vector<std::string> paths = session.output.draft.ListTargetPaths();
  // An import creates its infobase under a temporary name, so the list of output files doesn't contain the
  // final path yet. Ask about this path instead.
  const bool isImport = session.kind == FLTSESSION_IMPORT && !chosenPath.empty();
  if (const int32_t result =
          ConfirmOverwriting(session.tool, isImport ? std::vector{chosenPath} : paths, chosenPath))
    return result;
  if (const int error = session.output.draft.Commit()) return FailWithFileError(session, error);
  flt::InputAndOutputFiles& files = flt::GetInputAndOutputFiles(session.tool);
  files.written = std::move(paths);
  files.parts = session.output.fullNames;
  return 0;
}

// Ends a run. If it was successful, moves all its files to their final paths. If this isn't possible for one
// of them, all old files are kept.
int32_t EndRun(FilterSession& session, int32_t result) {
  const FLTOUTCOME outcome = std::exchange(session.outcome, FLTOUTCOME_REPLACES_OLD);
  session.keptOutputFolder.clear();
  if (!result && outcome == FLTOUTCOME_REPLACES_OLD) {
    const Operation operation(session.tool);
    result = CommitOutput(session);
    if (result != TFERR_CANCELLED) operation.LogIfFailed(result, msg::kCannotCloseFile, session.outputName);
  }
  if (!result && outcome == FLTOUTCOME_KEPT_SEPARATELY && session.output.firstName)
    KeepIncompleteOutput(session);
  session.output.draft.Discard();
  flt::GetInputAndOutputFiles(session.tool).referencedFiles.LogIncludedFiles(session.tool);
  return result;
}

std::string MakeNextName(const FilterSession& session, std::string_view pattern, std::string text) {
  const std::string& first = *session.output.firstName;
  const std::string_view name = flt::GetPtrToBaseFileName(first);
  const std::string stem = flt::GiveNewExtension(name, "");
  // This text comes from the document. Replace characters that could lead to another folder.
  std::ranges::replace_if(
      text, [](unsigned char c) { return c < ' ' || c == '/' || c == '\\'; }, '_');
  if (text.find_first_not_of('.') == std::string::npos) text.assign(text.size(), '_');
  return flt::ExpandPlaceholders(
      pattern.empty() ? "%D%F%C.%X" : pattern, [&](char letter) -> std::optional<std::string> {
        switch (letter) {
          case 'D':
            return flt::GivePathNewName(first, "");
          case 'F':
            return stem;
          case 'E':
          case 'X':
            return std::string(name.substr(std::min(stem.size() + 1, name.size())));
          case 'C':
            return std::to_string(session.outputCounter + 1);
          case 'S':
            return text;
          default:
            return std::nullopt;
        }
      });
}

int32_t Split(FilterSession& session, std::string_view pattern, std::string_view text) {
  if (const int32_t result = Close(session)) return result;
  const std::string name = MakeNextName(session, pattern, std::string(text));
  if (!session.output.fullNames.contains(MakeFullPath(name)))
    return TavFlt_OpenOutputFileA(&session, name.c_str());
  const flt::Messages messages(session.tool);
  messages.FltLogMessage(msg::kCannotOpenFile, {name, messages.GetString(msg::kOutputNameTaken)});
  return TFERR_FILE;
}

}  // namespace
}  // namespace framework

int32_t TavFlt_OpenOutputFileA(tagFLTSESSION* session, const char* file) {
  if (!session) return TFERR_NO_TO_FILTER;
  return RunEntryPoint(session, [&] {
    BeginOutput(GetFilterSession(session));
    return GetFilterSession(session).lastOperation.LogIfFailed(
        Open(GetFilterSession(session), std::string(ToStringView(file))), msg::kCannotOpenFile,
        ToStringView(file));
  });
}

int32_t TavFlt_BeginOutputStream(tagFLTSESSION* session, uikit::IZRStream* stream) {
  if (!session || !GetFilterSession(session).writer) return TFERR_NO_TO_FILTER;
  return RunEntryPoint(session, [&]() -> int32_t {
    const tagFLTTOINFO& writer = GetFilterSession(session).writer->info;
    if (writer.mode != FLTMODE_STREAM || !writer.open) return TFERR_GENERAL;
    if (!stream || GetFilterSession(session).output.isOpen) return TFERR_PARAMETER;
    BeginOutput(GetFilterSession(session));
    const int32_t result = writer.open(writer.instance, stream);
    if (result == 0) NotifyOutputOpened(GetFilterSession(session), nullptr);
    return result;
  });
}

int32_t TavFlt_CloseOutputFile(tagFLTSESSION* session) {
  if (!session) return TFERR_NO_TO_FILTER;
  return RunEntryPoint(session,
                       [&] { return EndRun(GetFilterSession(session), Close(GetFilterSession(session))); });
}

int32_t TavFlt_SplitOutputFileA(tagFLTSESSION* session, const char* pattern, const char* text) {
  if (!session || !GetFilterSession(session).output.firstName) return TFERR_GENERAL;
  return GetFilterSession(session).output.splitFailure = RunEntryPoint(session, [&] {
           return Split(GetFilterSession(session), ToStringView(pattern), ToStringView(text));
         });
}
