/*
 * Hands pictures, hypergraphics and data files to the writer as named objects. An inline picture
 * is looked up by its address, retrieved and measured once per importer, and the result of
 * defining it is remembered with it. The definitions go through `DefineObject`, which first asks
 * the writer about the object and then sends it with the name of a file that holds the data.
 * Pictures that could not be retrieved are recorded in the tool session, so another importer with
 * the same session doesn't try them again.
 */
#include "filters/html/reading/embedded_file_importer.h"

#include "filters/html/syntax/character_classes.h"
#include "filters/html/web/url_manager.h"
#include "filters/kit/style_and_object_name_generator.h"
#include "platform/bitmap.h"
#include "platform/file.h"
#include "platform/path.h"

namespace html {
namespace {

constexpr char kNameStart[] = "Obj:";

std::string BytesOf(const RetrievedItem& item) {
  return flt::ReadFileStart(item.file).value_or("");
}

// The address of an embedded picture contains all its data, so a checksum is used as the key instead.
std::string GetKey(const Url& address) {
  return address.IsData() ? std::to_string(ComputeTextChecksum(address.GetKey())) : address.GetKey();
}

std::string OriginalName(const RetrievedItem& item) {
  // A picture inside an address has no file name, so one is made from the detected type, such as
  // "picture.jpg".
  if (item.address.IsData()) return "picture." + std::string(GetPictureExtension(item.head));
  std::string name = item.address.GetLastSegment();
  std::erase_if(name, IsControl);
  return name;
}

}  // namespace

std::set<std::string>& EmbeddedFileImporter::GetMissingPictures(tagTOOLSESSION* tool) {
  return tool->GetOrCreate<std::set<std::string>>("HTML missing pictures");
}

// An entry without an item stands for a failed retrieval, so callers must check `item` first. The
// returned reference stays valid when more pictures are added, because an unordered_map doesn't
// move its elements.
EmbeddedFileImporter::KnownPicture& EmbeddedFileImporter::FindPicture(const Url& address) {
  const auto [entry, isNew] = knownPictures_.try_emplace(GetKey(address));
  KnownPicture& known = entry->second;
  if (std::set<std::string>& missing = GetMissingPictures(out_.Tool());
      isNew && !missing.contains(entry->first)) {
    known.item = retrieval_.GetPicture(address);
    if (!known.item) missing.insert(entry->first);
    // In a JPEG file, the dimensions can come after long metadata, so the head may not contain
    // them and more of the file is read.
    if (known.item) known.size = MeasurePicture(known.IsPhoto() ? BytesOf(*known.item) : known.item->head);
  }
  return known;
}

std::optional<std::string> EmbeddedFileImporter::DefineInlinePicture(
    const Url& address, const std::optional<std::string>& areas) {
  KnownPicture& known = FindPicture(address);
  if (!known.item) return std::nullopt;
  // The writer rejects pictures that are too large to be displayed, but only if they have no areas.
  if (!areas || known.size.width * known.size.height > platform::kMaxPixels) {
    // The outer optional tells whether the definition was tried, the inner one whether it
    // succeeded. A rejected picture is therefore not offered again.
    if (!known.plain) known.plain = DefinePicture(*known.item);
    return *known.plain;
  }
  // A new entry holds nullopt until the definition succeeds. Later calls with the same areas get
  // the stored result, even if it is a failure.
  const auto [mapped, isNewMap] = known.mapped.try_emplace(*areas);
  if (isNewMap) mapped->second = DefineHyperGraphic(*known.item, *areas);
  return mapped->second;
}

std::optional<std::string> EmbeddedFileImporter::DefinePicture(const RetrievedItem& item) {
  const std::string extension(GetPictureExtension(item.head));
  if (extension.empty()) return std::nullopt;
  const std::string name = flt::MakeNameFromContent(kNameStart, BytesOf(item));
  const FLTOBJECTDEF block{.type = extension.c_str(), .handler = "Picture"};
  return DefineFile(TF_OK_BRIXA_OBJECT, name.c_str(), block, item) ? std::optional(name) : std::nullopt;
}

std::optional<std::string> EmbeddedFileImporter::DefineDataObject(const RetrievedItem& item,
                                                                  const std::string& id,
                                                                  const std::string& contentType) {
  const std::string name = kNameStart + id;
  const FLTOBJECTNAME full{.className = "Data", .name = name.c_str()};
  return DefineFile(TF_OK_CLASS_OBJECT, &full, {.handler = contentType.c_str()}, item) ? std::optional(name)
                                                                                       : std::nullopt;
}

// The text form of a hypergraphic names its image without a folder, so the image must be in the same folder.
std::optional<std::string> EmbeddedFileImporter::DefineHyperGraphic(const RetrievedItem& image,
                                                                    const std::string& areas) {
  // The areas go into the name together with the image, so one image with two different maps
  // becomes two objects.
  const std::string name = flt::MakeNameFromContent(kNameStart, BytesOf(image) + areas),
                    original = OriginalName(image);
  const FLTOBJECTDEF block{.originalFile = original.c_str(), .type = "hgx", .handler = "HyperGraphic"};
  const bool isTaken = DefineObject(TF_OK_BRIXA_OBJECT, name.c_str(), block, [&](const std::string& wanted) {
    const std::string file = wanted.empty() ? retrieval_.MakeFileName() + ".hgx" : wanted;
    // If the text is written to "x.hgx" and the image is a JPEG, the image is copied to
    // "x.hgx.jpg".
    const std::string beside = file + '.' + std::string(GetPictureExtension(image.head));
    Copy(image.file, beside);
    flt::OutputFile text(out_);
    flt::Check(text.Open(file));
    text << "BRIXAHG2\r\n<IMG SRC=\"" << platform::GetFileName(beside) << "\">\r\n" << areas;
    flt::Check(text.Close());
    return file;
  });
  return isTaken ? std::optional(name) : std::nullopt;
}

bool EmbeddedFileImporter::DefineFile(TFCODE queryCode, const void* name, FLTOBJECTDEF block,
                                      const RetrievedItem& item) {
  const std::string original = item.IsDownloaded() ? OriginalName(item) : item.file;
  block.originalFile = original.c_str();
  // The user's own file is already proposed in the query. If the writer leaves this name
  // unchanged, the file is used in place and not copied.
  if (!item.IsDownloaded()) block.file = item.file.c_str();
  return DefineObject(queryCode, name, block, [&](const std::string& wanted) {
    if (wanted.empty() || wanted == item.file) return item.file;
    Copy(item.file, wanted);
    return wanted;
  });
}

bool EmbeddedFileImporter::DefineObject(TFCODE queryCode, const void* name, FLTOBJECTDEF block,
                                        const WriteData& writeData) {
  const int32_t answer = out_.Send(queryCode, name, &block);
  // Zero means that the writer still needs the data. TFERR_TAKEN_WITHOUT_DATA also counts as
  // success, but no file is written. Any other answer is a rejection.
  if (answer != 0) return answer == TFERR_TAKEN_WITHOUT_DATA;
  // The writer can set `block.file` during the query, so it is read only now. The block merely
  // points to the characters of `file`, which must therefore exist until the second call returns.
  const std::string file = writeData(std::string(flt::ToStringView(block.file)));
  block.file = file.c_str();
  return out_.Send(queryCode == TF_OK_CLASS_OBJECT ? TF_DEFINE_CLASS_OBJECT : TF_DEFINE_BRIXA_OBJECT, name,
                   &block) == 0;
}

void EmbeddedFileImporter::Copy(const std::string& sourcePath, const std::string& targetPath) const {
  if (const int error = flt::CopyFile(sourcePath, targetPath, platform::kOpenReplace))
    flt::Fail(out_.FailWithReason(TFERR_FILE, targetPath + ": " + out_.FileErrorText(error)));
}

}  // namespace html
