/*
 * Runs the transforms attached to a source as a chain, in which the output of one is the input of
 * the next. For each transform, a target path is chosen first, then the tool is loaded and called,
 * and its work is accepted only if the file times show that something was written or that the
 * output was already up to date. The current file and the mark that it may be deleted are kept
 * between steps, and change only after a step has succeeded.
 */
#include "filters/framework/pipeline/transforms.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <charconv>
#include <filesystem>

#include "filters/framework/pipeline/filter_session.h"
#include "filters/framework/strings.enu.h"
#include "filters/kit/entry_points.h"
#include "platform/code_page.h"
#include "platform/file.h"
#include "platform/path.h"

namespace framework {
namespace {

bool AsksForDeletion(const AttachedTool& transform) {
  return flt::FltOptGetInt(transform.options.get(), "FltOpt_DeleteOutput", 0) != 0;
}
bool AllowsSkipping(const AttachedTool& transform) {
  return flt::FltOptGetInt(transform.options.get(), "FltOpt_SkipUpToDate", 0) != 0;
}

// The error_code overload of last_write_time returns this value when it fails, so a missing file
// needs no separate check.
constexpr auto kMissing = std::filesystem::file_time_type::min();

std::filesystem::file_time_type GetTime(const std::string& path) {
  std::error_code missing;
  return std::filesystem::last_write_time(path, missing);
}

// Equal times count as up to date, so a copy that keeps the time of its input passes. If either
// file is missing, the result is false.
bool IsUpToDate(const std::string& input, const std::string& output) {
  const auto read = GetTime(input), written = GetTime(output);
  return read != kMissing && written != kMissing && read <= written;
}

// Empty when there is no free name. The file is an old one, so that whatever is written to it shows.
std::string MakeTemporaryFile() {
  constexpr timespec kLongAgo[2] = {{0, 1}, {0, 1}};
  // mkstemp replaces the six X in place and creates the file, which reserves the name until the
  // transform writes to it.
  std::string path = platform::GetTempPath() + "/TRXXXXXX";
  const int descriptor = mkstemp(path.data());
  if (descriptor < 0) return "";
  futimens(descriptor, kLongAgo);
  close(descriptor);
  return path;
}

}  // namespace

int32_t TransformRun::Run(const std::vector<AttachedTool>& transforms, const std::string& finalName) {
  if (transforms.empty()) return TFERR_NOTHING_TO_DO;
  for (const AttachedTool& transform : transforms) {
    // Addresses are compared, not names, because the same transform may be attached twice. The
    // loop must therefore go over references.
    const bool isFinal = !finalName.empty() && &transform == &transforms.back();
    const Operation operation(tool_);
    const Target target = isFinal ? Target{finalName} : ChooseTarget(transform);
    if (const int32_t result = RunOne(transform, target)) {
      // Only the temporary file is removed here. The input in file_ stays, with its mark for
      // deletion, because this step hasn't replaced it.
      if (target.kind == Target::kTemporary) platform::DeleteFile(target.path);
      return result > 0 ? result
                        : operation.End(result, msg::kTransformFailed,
                                        GetDisplayName(tool_, FLTTYPE_TRANSFORM, transform.name));
    }
    // The order matters: this deletes the input of the step that has just succeeded, so it must
    // come before file_ and its mark are changed to the new output.
    DeleteIntermediate();
    file_ = target.path;
    deletesFile_ = !isFinal && (tool_->autoDelete == FLTDELETE_ALWAYS ||
                                (tool_->autoDelete == FLTDELETE_WHEN_ASKED && AsksForDeletion(transform)));
  }
  return 0;
}

// The option "Output" comes first, then a temporary file if deletion is asked for, then the option
// "Ext", and last a numbered extension.
TransformRun::Target TransformRun::ChooseTarget(const AttachedTool& transform) {
  if (std::string named = flt::FltOptGetStr(transform.options.get(), "Output"); !named.empty())
    return {named, Target::kNamed, SharesOptions()};
  if (AsksForDeletion(transform)) return {MakeTemporaryFile(), Target::kTemporary};
  std::string extension = flt::FltOptGetStr(transform.options.get(), "Ext");
  const bool isNumbered = extension.empty();
  if (isNumbered) {
    char digits[8];
    char* end = std::to_chars(digits, std::end(digits), ++numbered_, 36).ptr;
    // The number is in base 36, which keeps extensions short: the 10th is TRA, the 35th TRZ and
    // the 36th TR10.
    extension = "TR" + platform::ToUpper({digits, end});
  }
  // What another source left there, now or in an earlier run, would pass for this one's.
  const bool keepsWholeName =
      file_ == source_ && ((isNumbered && AllowsSkipping(transform)) || HasNamesake());
  // The added dot makes the old extension part of the name, so that rent.doc leads to rent.doc.TR1
  // and not to rent.TR1, which rent.txt would also get.
  return {flt::GiveNewExtension(keepsWholeName ? file_ + '.' : file_, extension),
          isNumbered ? Target::kNumbered : Target::kNamed};
}

// Another source whose name differs in the extension alone.
bool TransformRun::HasNamesake() const {
  const std::string stem = flt::GiveNewExtension(source_, "");
  // The comparison of sizes excludes longer names: rent.v2.doc begins like rent.doc, but has a
  // longer stem.
  return std::ranges::any_of(sources_, [&](const tagFLTSOURCE& other) {
    return other.file != source_ &&
           platform::EqualNoCase(std::string_view(other.file).substr(0, stem.size()), stem) &&
           flt::GiveNewExtension(other.file, "").size() == stem.size();
  });
}

// Another source of the same filter.
bool TransformRun::SharesOptions() const {
  // Sources with the same filter can get the same "Output" path. A source that isn't in the list
  // shares nothing.
  const auto own = std::ranges::find(sources_, source_, &tagFLTSOURCE::file);
  return own != sources_.end() && std::ranges::any_of(sources_, [&](const tagFLTSOURCE& other) {
           return other.file != source_ && platform::EqualNoCase(other.tool, own->tool);
         });
}

int32_t TransformRun::RunOne(const AttachedTool& transform, const Target& target) {
  const flt::Messages messages(tool_);
  // The path is empty if no temporary file could be created.
  if (target.path.empty()) return TFERR_FILE;
  if (platform::ArePathsEquivalent(target.path, file_) ||
      platform::ArePathsEquivalent(target.path, source_)) {
    return messages.FailBecause(TFERR_GENERAL, messages.String(msg::kWouldOverwriteInput));
  }
  // The time of a shared output proves nothing, because another source may have written it. A
  // temporary file is new and has no earlier result to keep.
  const bool maySkip = AllowsSkipping(transform) && target.kind != Target::kTemporary && !target.isShared;
  if (maySkip && IsUpToDate(file_, target.path)) return 0;

  // Loading comes before the deletion below, so that a missing tool doesn't cost the user the
  // earlier output.
  const auto loaded = LoadTool(tool_, FLTTYPE_TRANSFORM, transform.name, "");
  if (!loaded) return TFERR_NO_TOOL;
  // That of an earlier run would pass for the work of a command that fails.
  if (const int error = target.kind == Target::kNumbered ? platform::DeleteFile(target.path) : 0;
      error && error != platform::kFileNotFound && error != platform::kPathNotFound) {
    return messages.FailBecause(TFERR_FILE, messages.FileErrorText(error));
  }
  // For a named target, the draft may choose another place to write to. Other targets are written
  // directly.
  std::string place = target.path;
  platform::Draft draft;
  int error = target.kind == Target::kNamed ? draft.Place(target.path, &place) : 0;
  if (error) return messages.FailBecause(TFERR_FILE, messages.FileErrorText(error));
  // Must be read after the deletion above, so that a numbered file counts as missing and its
  // creation as a change.
  const auto timeBefore = GetTime(target.path);
  int32_t result = loaded->As<FLTTRANSFORMPROC>()(tool_, transform.options.get(), transform.name.c_str(),
                                                  file_.c_str(), place.c_str());
  const bool isWritten =
      GetTime(target.path) != timeBefore || (place != target.path && GetTime(place) != kMissing);
  // A tool may leave alone what is up to date.
  if (result == 0 && !isWritten && (target.isShared || !IsUpToDate(file_, target.path)))
    result = messages.FailBecause(TFERR_FILE, messages.String(msg::kNothingWritten));
  // A numbered file is written in place, so a failed tool may have left part of it.
  if (result && target.kind == Target::kNumbered) platform::DeleteFile(target.path);
  LogUnloaded(tool_, FLTTYPE_TRANSFORM, transform.name);
  // The draft is committed only after success. Until here, error is 0, so a failure of the tool is
  // returned as it is.
  if (result == 0) error = draft.Commit();
  return error ? messages.FailBecause(TFERR_FILE, messages.FileErrorText(error)) : result;
}

void TransformRun::DeleteIntermediate() {
  if (deletesFile_) platform::DeleteFile(file_);
  // Clearing the mark makes a second call harmless, even if file_ still has the same path.
  deletesFile_ = false;
}

}  // namespace framework
