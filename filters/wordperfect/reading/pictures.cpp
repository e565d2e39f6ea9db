/*
 * Makes embedded and linked pictures known to the receiver in two steps: `Ask` sends the name, and
 * on an answer of 0 the define code follows with a file. Any other answer ends the exchange, and
 * `IfTaken` turns it into a name or std::nullopt. The file is the one that `block.file` holds
 * after `Ask`, the linked file itself, or a temporary one.
 */
#include "filters/wordperfect/reading/pictures.h"

#include <filesystem>

#include "filters/kit/names.h"
#include "filters/kit/run_files.h"
#include "platform/file.h"
#include "platform/foreign_path.h"

namespace wp {
namespace {

std::string NameOf(std::string_view bytes) {
  return flt::NameByContent("Img_", bytes);
}

std::optional<std::string> IfTaken(int32_t answer, const std::string& name) {
  return answer == 0 || answer == TFERR_TAKEN_WITHOUT_DATA ? std::optional(name) : std::nullopt;
}

}  // namespace

std::optional<std::string> Pictures::Define(std::string_view bytes, FLTOBJECTDEF block) {
  const std::string name = NameOf(bytes);
  const int32_t answer = Ask(name, block);
  // `block` is this call's own copy, so the changes that `Ask` and `SendInFile` make to it don't
  // reach the caller.
  return IfTaken(answer == 0 ? SendInFile(name, bytes, block) : answer, name);
}

std::optional<std::string> Pictures::DefineLinked(std::string_view link, const std::string& document) {
  const std::string path = platform::FindForeignPath(std::filesystem::path(document).parent_path(), link);
  flt::NamedFiles& files = flt::FilesOfRun(messages_.Tool()).named;
  if (std::error_code error; !std::filesystem::is_regular_file(path, error) || !files.MayTake(document, path))
    return std::nullopt;
  const std::optional<std::string> name = SendLinked(path);
  // Only a file that the receiver took is noted.
  if (name) files.NoteTaken(document, path);
  return name;
}

std::optional<std::string> Pictures::SendLinked(const std::string& path) {
  const std::optional<std::string> bytes = flt::ReadFileStart(path);
  if (!bytes) return std::nullopt;
  const std::string name = NameOf(*bytes);
  FLTOBJECTDEF block;
  // Nonzero includes TFERR_TAKEN_WITHOUT_DATA, which still yields the name although no file is
  // sent.
  if (const int32_t answer = Ask(name, block)) return IfTaken(answer, name);
  if (flt::TextOf(block.file).empty()) {
    block.file = path.c_str();
    return IfTaken(out_.Send(TF_DEFINE_BRIXA_OBJECT, name.c_str(), &block), name);
  }
  return IfTaken(SendInFile(name, *bytes, block), name);
}

int32_t Pictures::Ask(const std::string& name, FLTOBJECTDEF& block) {
  block.handler = "Picture";
  return out_.Send(TF_OK_BRIXA_OBJECT, name.c_str(), &block);
}

int32_t Pictures::SendInFile(const std::string& name, std::string_view bytes, FLTOBJECTDEF& block) {
  std::string temporary;
  if (flt::TextOf(block.file).empty()) {
    if (const int error = folder_.Create())
      flt::Fail(messages_.FailBecause(TFERR_FILE, messages_.FileErrorText(error)));
    temporary = folder_.GetPath() + "/TMF1.wpg";
    // `temporary` has to outlive the `Send` below, since `block.file` points into it.
    block.file = temporary.c_str();
  }
  flt::OutputFile file(messages_);
  flt::Check(file.Open(block.file));
  file.Write(bytes);
  // Ends the writing before `Send` names the file.
  flt::Check(file.Close());
  const int32_t answer = out_.Send(TF_DEFINE_BRIXA_OBJECT, name.c_str(), &block);
  if (!temporary.empty()) platform::DeleteFile(temporary);  // else it goes with its folder
  return answer;
}

}  // namespace wp
