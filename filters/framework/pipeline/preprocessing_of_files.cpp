#include "filters/framework/pipeline/preprocessing_of_files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <charconv>
#include <filesystem>

#include "filters/framework/pipeline/filter_session.h"
#include "filters/framework/pipeline/overwrite_confirmation.h"
#include "filters/framework/strings.enu.h"
#include "filters/framework/tools/filter_plugin_loader.h"
#include "filters/kit/entry_point_macros.h"
#include "filters/kit/file_overwrite_protection.h"
#include "platform/code_page.h"
#include "platform/file.h"
#include "platform/path.h"

namespace framework {
namespace {

bool WantsOutputDeleted(const AttachedTool& transform) {
  return flt::FltOptGetInt(transform.options.get(), "FltOpt_DeleteOutput", 0) != 0;
}
bool AllowsSkipping(const AttachedTool& transform) {
  return flt::FltOptGetInt(transform.options.get(), "FltOpt_SkipUpToDate", 0) != 0;
}

constexpr auto kNoTime = std::filesystem::file_time_type::min();

std::filesystem::file_time_type GetTime(const std::string& path) {
  std::error_code missing;
  return std::filesystem::last_write_time(path, missing);
}

bool IsUpToDate(const std::string& input, const std::string& output) {
  const auto read = GetTime(input), written = GetTime(output);
  return read != kNoTime && written != kNoTime && read <= written;
}

// Creates an empty temporary file and returns its path, or an empty string on failure. The file gets a
// timestamp in the distant past, so that the caller notices when a transform has written to it.
std::string MakeTemporaryFile() {
  constexpr timespec kLongAgo[2] = {{0, 1}, {0, 1}};
  std::string path = platform::GetTempPath() + "/TRXXXXXX";
  const int descriptor = mkstemp(path.data());
  if (descriptor < 0) return "";
  futimens(descriptor, kLongAgo);
  close(descriptor);
  return path;
}

}  // namespace

int32_t FileTransformChain::Run(const std::vector<AttachedTool>& transforms, const std::string& finalName) {
  if (transforms.empty()) return TFERR_NOTHING_TO_DO;
  for (const AttachedTool& transform : transforms) {
    const bool isFinal = !finalName.empty() && &transform == &transforms.back();
    const Operation operation(tool_);
    const Target target = isFinal ? Target{finalName, Target::kFinal} : ChooseOutputFile(transform);
    std::string written = target.path;
    int32_t result = RunTransform(transform, target, &written);
    if (result < 0)
      result = operation.LogIfFailed(result, msg::kTransformFailed,
                                     GetDisplayName(tool_, FLTTYPE_TRANSFORM, transform.name));
    FinishIntermediateFile();
    if (result) return result;
    if (isFinal) written = target.path;
    currentFile_ = {.path = written,
                    .finalName = target.path,
                    .kind = GetDisplayName(tool_, FLTTYPE_TRANSFORM, transform.name) + " (*" +
                            std::filesystem::path(target.path).extension().string() + ')',
                    .isNumbered = target.kind == Target::kNumbered,
                    .isDeleted = (target.kind == Target::kTemporary || written != target.path) &&
                                 ShouldDeleteOutput(transform)};
  }
  return 0;
}

FileTransformChain::Target FileTransformChain::ChooseOutputFile(const AttachedTool& transform) {
  if (std::string named = flt::FltOptGetStr(transform.options.get(), "Output"); !named.empty())
    return {named, Target::kNamed, SharesOptionsWithOtherSource()};
  if (WantsOutputDeleted(transform)) return {MakeTemporaryFile(), Target::kTemporary};
  std::string extension = flt::FltOptGetStr(transform.options.get(), "Ext");
  const bool isNumbered = extension.empty();
  if (isNumbered) {
    char digits[8];
    char* end = std::to_chars(digits, std::end(digits), ++lastNumber_, 36).ptr;
    extension = "TR" + platform::ToUpper({digits, end});
  }
  // If only the extension were replaced, "a.doc" and "a.rtf" would have the same intermediate file. The
  // output for one source, perhaps from an earlier run, could then be mistaken for the output for the other.
  // If this is possible, add the new extension to the whole name.
  const bool keepsWholeName = currentFile_.finalName == source_ &&
                              ((isNumbered && AllowsSkipping(transform)) || HasSourceWithSameName());
  return {flt::GiveNewExtension(keepsWholeName ? currentFile_.finalName + '.' : currentFile_.finalName,
                                extension),
          isNumbered ? Target::kNumbered : Target::kNamed};
}

// Reports whether there is another source whose name differs only in its extension.
bool FileTransformChain::HasSourceWithSameName() const {
  const std::string stem = flt::GiveNewExtension(source_, "");
  return std::ranges::any_of(sources_, [&](const tagFLTSOURCE& other) {
    return other.file != source_ &&
           platform::EqualNoCase(std::string_view(other.file).substr(0, stem.size()), stem) &&
           flt::GiveNewExtension(other.file, "").size() == stem.size();
  });
}

// Reports whether another source is read with the same filter, and therefore with the same options.
bool FileTransformChain::SharesOptionsWithOtherSource() const {
  const auto own = std::ranges::find(sources_, source_, &tagFLTSOURCE::file);
  return own != sources_.end() && std::ranges::any_of(sources_, [&](const tagFLTSOURCE& other) {
           return other.file != source_ && platform::EqualNoCase(other.tool, own->tool);
         });
}

bool FileTransformChain::ShouldDeleteOutput(const AttachedTool& transform) const {
  return tool_->autoDelete == FLTDELETE_ALWAYS ||
         (tool_->autoDelete == FLTDELETE_WHEN_ASKED && WantsOutputDeleted(transform));
}

int32_t FileTransformChain::RunTransform(const AttachedTool& transform, const Target& target,
                                         std::string* writtenPath) {
  const flt::Messages messages(tool_);
  if (target.path.empty()) return TFERR_FILE;
  if (platform::ArePathsEquivalent(target.path, currentFile_.finalName) ||
      platform::ArePathsEquivalent(target.path, source_)) {
    return messages.FailWithReason(TFERR_GENERAL, messages.GetString(msg::kWouldOverwriteInput));
  }
  *writtenPath = target.path;
  const bool maySkip = AllowsSkipping(transform) && target.kind != Target::kTemporary && !target.isShared;
  if (maySkip && IsUpToDate(currentFile_.path, target.path)) return 0;

  const auto loaded = LoadToolProcedure(tool_, FLTTYPE_TRANSFORM, transform.name, "");
  if (!loaded) return TFERR_NO_TOOL;
  platform::FileTransaction draft;
  if (target.kind == Target::kFinal) {
    if (const int error = draft.AddFile(target.path, writtenPath))
      return messages.FailWithReason(TFERR_FILE, messages.FileErrorText(error));
  } else if (target.kind != Target::kTemporary) {
    *writtenPath = platform::FileTransaction::MakeTempPathFor(target.path);
  }
  const auto timeBefore = GetTime(*writtenPath);
  int32_t result =
      loaded->GetAddressAs<FLTTRANSFORMPROC>()(tool_, transform.options.get(), transform.name.c_str(),
                                               currentFile_.path.c_str(), writtenPath->c_str());
  LogUnload(tool_, FLTTYPE_TRANSFORM, transform.name);
  const bool isWritten = GetTime(*writtenPath) != timeBefore;
  // A transform may write nothing because its output is up to date. That isn't an error. However, numbered
  // files (*.TR1) must always be written, because any other command may have created the existing file.
  if (result == 0 && !isWritten && target.kind != Target::kNumbered && !target.isShared &&
      IsUpToDate(currentFile_.path, target.path)) {
    *writtenPath = target.path;
  } else if (result == 0 && !isWritten) {
    result = messages.FailWithReason(TFERR_FILE, messages.GetString(msg::kNothingWritten));
  }
  if (result && target.kind != Target::kFinal) platform::DeleteFile(*writtenPath);
  if (const int error = result ? 0 : draft.Commit())
    return messages.FailWithReason(TFERR_FILE, messages.FileErrorText(error));
  return result;
}

// Moves the intermediate file to its final path. Deletes it instead if it isn't needed anymore, if moving it
// fails, or if the user wants to keep an existing file at this path.
void FileTransformChain::FinishIntermediateFile() {
  if (!currentFile_.isDeleted && currentFile_.path == currentFile_.finalName) return;
  // The reader's error; must be restored, because ConfirmOverwriting may change it.
  const std::string reason = tool_->reason;
  const std::string finalPath = std::filesystem::absolute(currentFile_.finalName);
  // No question is necessary for numbered files (*.TR1), because only transforms write such files.
  if (currentFile_.isNumbered) flt::GetInputAndOutputFiles(tool_).replaceablePaths.insert(finalPath);
  const bool isKept =
      !currentFile_.isDeleted && ConfirmOverwriting(tool_, {finalPath}, source_, currentFile_.kind) == 0;
  tool_->reason = reason;
  platform::FileTransaction draft;
  std::string temporaryPath;
  if (isKept && draft.AddFile(currentFile_.finalName, &temporaryPath) == 0 &&
      rename(currentFile_.path.c_str(), temporaryPath.c_str()) == 0) {
    draft.Commit();
  } else {
    platform::DeleteFile(currentFile_.path);
  }
  // An earlier run may have left a file at the final path. Delete this file as well.
  if (currentFile_.isDeleted && platform::FileTransaction::IsCommittedFile(currentFile_.finalName))
    platform::DeleteFile(currentFile_.finalName);
  currentFile_ = {.path = currentFile_.finalName, .finalName = currentFile_.finalName};
}

FileTransformChain::~FileTransformChain() {
  if (currentFile_.isDeleted || currentFile_.path != currentFile_.finalName)
    platform::DeleteFile(currentFile_.path);
}

}  // namespace framework
