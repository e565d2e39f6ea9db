/*
 * Offers a picture to the receiver under a name made from its bytes, and defines it only if the
 * answer to that query is 0. The `FLTOBJECTDEF` carries the exchange: after the query, its `file`
 * is either the path to write the bytes to, or empty, in which case a path is supplied here.
 * Linked pictures first have to pass the checks on their path.
 */
#include "filters/wordperfect/reading/picture_importer.h"

#include <filesystem>

#include "filters/kit/file_overwrite_protection.h"
#include "filters/kit/style_and_object_name_generator.h"
#include "platform/file.h"
#include "platform/paths_from_other_systems.h"

namespace wp {
namespace {

std::string GetName(std::string_view bytes) {
  return flt::MakeNameFromContent("Img_", bytes);
}

// With TFERR_TAKEN_WITHOUT_DATA as the answer to the query, the name can be used although no bytes
// are sent.
std::optional<std::string> IfTaken(int32_t answer, const std::string& name) {
  return answer == 0 || answer == TFERR_TAKEN_WITHOUT_DATA ? std::optional(name) : std::nullopt;
}

}  // namespace

std::optional<std::string> PictureImporter::DefinePicture(std::string_view bytes, FLTOBJECTDEF block) {
  const std::string name = GetName(bytes);
  const int32_t answer = QueryReceiver(name, block);
  return IfTaken(answer == 0 ? SendPictureInFile(name, bytes, block) : answer, name);
}

std::optional<std::string> PictureImporter::DefineLinkedPicture(std::string_view linkedPath,
                                                                const std::string& documentPath) {
  const std::string path =
      platform::FindForeignPath(std::filesystem::path(documentPath).parent_path(), linkedPath);
  flt::ReferencedFiles& files = flt::GetInputAndOutputFiles(messages_.Tool()).referencedFiles;
  // With `error`, a path that can't be examined gives false instead of an exception.
  if (std::error_code error;
      !std::filesystem::is_regular_file(path, error) || !files.MayIncludeFile(documentPath, path))
    return std::nullopt;
  const std::optional<std::string> name = SendLinkedPicture(path);
  if (name) files.AddIncludedFile(documentPath, path);
  return name;
}

std::optional<std::string> PictureImporter::SendLinkedPicture(const std::string& path) {
  const std::optional<std::string> bytes = flt::ReadFileStart(path);
  if (!bytes) return std::nullopt;
  const std::string name = GetName(*bytes);
  FLTOBJECTDEF block;
  if (const int32_t answer = QueryReceiver(name, block)) return IfTaken(answer, name);
  // Without a path from the receiver, the linked file itself is named, so nothing is copied.
  if (flt::ToStringView(block.file).empty()) {
    block.file = path.c_str();
    return IfTaken(out_.SendCode(TF_DEFINE_BRIXA_OBJECT, name.c_str(), &block), name);
  }
  return IfTaken(SendPictureInFile(name, *bytes, block), name);
}

int32_t PictureImporter::QueryReceiver(const std::string& name, FLTOBJECTDEF& block) {
  block.handler = "Picture";
  return out_.SendCode(TF_OK_BRIXA_OBJECT, name.c_str(), &block);
}

int32_t PictureImporter::SendPictureInFile(const std::string& name, std::string_view bytes,
                                           FLTOBJECTDEF& block) {
  std::string temporary;
  if (flt::ToStringView(block.file).empty()) {
    if (const int error = folder_.Create())
      flt::Fail(messages_.FailWithReason(TFERR_FILE, messages_.FileErrorText(error)));
    // The name can be the same for each picture, because the file is deleted before the next one
    // is written. `block.file` points into `temporary`, so it is valid only until this function
    // returns.
    temporary = folder_.GetPath() + "/TMF1.wpg";
    block.file = temporary.c_str();
  }
  flt::OutputFile file(messages_);
  flt::Check(file.Open(block.file));
  file.Write(bytes);
  // Closed before the code goes out, so the receiver finds the whole file.
  flt::Check(file.Close());
  const int32_t answer = out_.SendCode(TF_DEFINE_BRIXA_OBJECT, name.c_str(), &block);
  // Delete the file now, because its temporary folder is only deleted at the end of the import.
  if (!temporary.empty()) platform::DeleteFile(temporary);
  return answer;
}

}  // namespace wp
