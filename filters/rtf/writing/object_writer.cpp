#include "filters/rtf/writing/object_writer.h"

#include <utility>

#include "filters/rtf/rtf.enu.h"
#include "platform/code_page.h"
#include "platform/metafile_header.h"
#include "platform/ole/ole1_object_conversion.h"

namespace rtf {
namespace {

// Objects with this version are stored as an OLE 1 stream, not as a compound file.
constexpr uint16_t kOle1Version = 0x0100;

}  // namespace

void ObjectWriter::ProvideFilePath(std::string_view name, FLTOBJECTDEF* block) {
  Object& object = objects_[std::string(name)];
  if (!block) return;
  block->flags |= FLTOBJECT_WANTS_SIZE;
  if (kind_ == Kind::kPicture) block->format = kFormatForDocuments;
  if (!flt::ToStringView(block->file).empty()) return;  // the sender already has a file
  if (object.path.empty()) object.path = document_.scratch.MakeTemporaryPath();
  block->file = object.path.c_str();
}

void ObjectWriter::DefineObject(std::string_view name, const FLTOBJECTDEF& block) {
  Object& object = objects_[std::string(name)];
  std::optional<std::string> bytes = flt::ReadFileStart(block.file ? block.file : object.path);
  // If the file can't be deleted here, it is deleted together with its folder.
  if (!object.path.empty()) platform::DeleteFile(object.path);
  if (!bytes) return;
  if (kind_ == Kind::kPicture) {
    object.picture = StorePictureBytes(*bytes, block.width, block.height);
  } else {
    object.isLinked = block.flags & FLTOBJECT_LINKED;
    StoreEmbeddedObject(std::move(*bytes), block.version, object);
  }
}

int32_t ObjectWriter::PlaceObject(std::string_view name, const tagTAVXPICTURE* placement,
                                  ParagraphWriter& story) {
  const std::string key(name);
  if (kind_ == Kind::kPicture && !objects_.contains(key)) return 0;
  Object& object = objects_[key];
  if (!object.stream && !object.picture) {
    if (!std::exchange(object.isReported, true)) messages_.FltLogMessage(msg::kObjectLeftOut, {key});
    return TFERR_NOT_MADE;
  }

  RtfTextBuffer& out = story.Run();
  if (object.stream) {
    out.Open().Word("object").Word(object.isLinked ? "objlink" : "objemb");
    WriteBytes(out.OpenOptionalGroup("objdata"), *object.stream);
    out.Close().Open().Word("result");
  }
  if (object.picture)
    WritePicture(out, *object.picture, placement ? *placement : tagTAVXPICTURE{}, story.GetPictureSpace());
  if (object.stream) out.Close().Close();
  return 0;
}

// Detects the format from the data. Import filters pass pictures on in their original format, even if a
// different one was requested.
std::optional<ObjectWriter::Picture> ObjectWriter::StorePictureBytes(std::string_view bytes, int64_t width,
                                                                     int64_t height) {
  if (bytes.starts_with("\x89PNG\r\n\x1A\n"))
    return Picture{Format::kPng, store_.Write(bytes), width, height};
  if (bytes.starts_with("\xFF\xD8\xFF")) return Picture{Format::kJpeg, store_.Write(bytes), width, height};
  const bool isEnhanced = platform::IsEnhancedMetafile(bytes);
  if (!isEnhanced && !platform::IsWindowsMetafile(bytes)) return std::nullopt;
  const platform::TwipSize own = platform::GetMetafileSize(bytes).value_or(platform::TwipSize());
  return Picture{isEnhanced ? Format::kEmf : Format::kWmf, store_.Write(platform::SkipPlaceableHeader(bytes)),
                 width ? width : own.width, height ? height : own.height};
}

void ObjectWriter::StoreEmbeddedObject(std::string bytes, uint16_t version, Object& object) {
  std::optional<ole::ObjectPicture> shown;
  if (version == kOle1Version) {
    if (bytes.empty()) return;
    object.stream = store_.Write(bytes);
    if (std::optional<ole::Ole1Object> read = ole::ReadOle1Object(bytes)) shown = std::move(read->picture);
  } else {
    const std::optional<ole::StorageTree> tree = ole::ReadCompoundFile(std::move(bytes));
    const std::optional<std::string> stream = tree ? ole::StorageToOle1(*tree) : std::nullopt;
    if (!stream) return;
    object.stream = store_.Write(*stream);
    shown = ole::FindObjectPicture(*tree);
  }
  if (!shown) return;
  const int64_t width = ole::HimetricToTwips(shown->width), height = ole::HimetricToTwips(shown->height);
  object.picture = shown->kind == ole::ObjectPicture::Kind::kBitmap
                       ? Picture{Format::kBitmap, store_.Write(shown->bytes), width, height}
                       : StorePictureBytes(shown->bytes, width, height);
}

// Writes a picture at the size at which it is printed. `space` is the size of the available space.
void ObjectWriter::WritePicture(RtfTextBuffer& out, const Picture& picture, const tagTAVXPICTURE& placement,
                                common::PictureSize space) {
  constexpr std::string_view kFormats[] = {"wmetafile8", "emfblip", "pngblip", "jpegblip", "dibitmap0"};
  FormattingWriter& formats = document_.formats;
  out.Open().Word("pict");
  formats.Border(out, "brdrt", placement.topBorder);
  formats.Border(out, "brdrb", placement.bottomBorder);
  formats.Border(out, "brdrl", placement.leftBorder);
  formats.Border(out, "brdrr", placement.rightBorder);
  formats.WriteShading(out, "cbpat", placement.shade);
  out.Word(kFormats[static_cast<size_t>(picture.format)]);

  common::PictureSize shown{placement.width, placement.height};
  if (picture.width && picture.height) {
    const common::PictureSize frame = common::GetPictureFrame(placement);
    const common::PictureSize natural{common::ClampPictureMeasure(picture.width),
                                      common::ClampPictureMeasure(picture.height)};
    shown = common::FitPicture(common::GetPictureSize(shown, natural),
                               {space.width - frame.width, space.height - frame.height});
  }
  const std::pair<std::string_view, int64_t> sizes[] = {{"picw", ole::TwipsToHimetric(picture.width)},
                                                        {"pich", ole::TwipsToHimetric(picture.height)},
                                                        {"picwgoal", shown.width},
                                                        {"pichgoal", shown.height}};
  for (const auto& [word, size] : sizes)
    if (size > 0) out.Word(word, size);
  WriteBytes(out, picture.bytes);
  out.Close();
}

void ObjectWriter::WriteBytes(RtfTextBuffer& out, Range bytes) {
  out.EndLine();
  store_.Read(bytes, [&](std::string_view piece) { out.Hex(piece); });
}

}  // namespace rtf
