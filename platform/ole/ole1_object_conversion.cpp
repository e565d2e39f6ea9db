// The format of an OLE 1 stream. Fields have 32 bits. A text is stored as its length, followed by its
// characters and a zero.
//
//   version   kind (1 linked, 2 embedded)   class   topic   item
//     embedded: length and bytes of the native data;  linked: network name, 0, update mode
//   version   0 for no picture, otherwise 5   "METAFILEPICT" or "DIB"   width   -height   length   picture
//
// A metafile is preceded by 8 bytes, which are included in the length. A static object consists of its
// picture only.
//
// If an object is stored as a storage, its stream "\1Ole10Native" contains the length and the native data.
// "\1CompObj" contains 12 fixed bytes, the class ID, the name for users, a clipboard format (0, or -1 and its
// number, or a text) and the class name.
#include "platform/ole/ole1_object_conversion.h"

#include <algorithm>

#include "platform/metafile_header.h"
#include "platform/ole/binary_serialization.h"

namespace ole {
namespace {

using namespace std::string_view_literals;

constexpr uint32_t kOle1Version = 0x501;
enum : uint32_t { kNoPicture = 0, kLinkedKind = 1, kEmbeddedKind = 2, kStaticKind = 3, kPictureKind = 5 };
constexpr char kMetafileName[] = "METAFILEPICT", kBitmapName[] = "DIB", kEnhancedName[] = "ENHMETAFILE";
constexpr uint32_t kMetafileHeaderSize = 8;

constexpr char kNativeStream[] = "\1Ole10Native", kClassStream[] = "\1CompObj", kOleStream[] = "\1Ole";
constexpr std::string_view kClassStreamStart = "\1\0\xFE\xFF\3\x0A\0\0\xFF\xFF\xFF\xFF"sv;
constexpr std::string_view kOleStreamOfEmbedded = "\1\0\0\2\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0"sv;
constexpr uint32_t kFirstFormatMarker = 0xFFFFFFFE;
constexpr ClassId kPackageId = {0x0C, 0, 3, 0, 0, 0, 0, 0, 0xC0, 0, 0, 0, 0, 0, 0, 0x46};

// The content of the stream "\1CompObj", as far as it can be read.
struct ClassStream {
  std::string nameForUsers;
  std::string_view beforeClassName;  // all bytes before the class name
  std::string className;
};

ClassStream ReadClassStream(const StorageTree& object) {
  ClassStream result;
  const std::string* stream = object.FindStream(kClassStream);
  if (!stream) return result;
  result.className = ReadIfIntact([&] {
    common::ByteReader reader = MakeReader(*stream);
    reader.Skip(kClassStreamStart.size() + sizeof(ClassId));
    result.nameForUsers = ReadSizedText(reader);
    const uint32_t format = reader.ReadU32();
    reader.Skip(format >= kFirstFormatMarker ? 4 : format);
    result.beforeClassName = std::string_view(*stream).substr(0, stream->size() - reader.Remaining());
    return ReadSizedText(reader);
  });
  return result;
}

// Adds the class name if the object has none. Modern programs don't store it, but an OLE 1 stream needs it.
void AddClassName(const std::string& className, StorageTree* object) {
  const ClassStream old = ReadClassStream(*object);
  if (!old.className.empty()) return;
  common::ByteWriter writer;
  writer.Append(old.beforeClassName);
  if (old.beforeClassName.empty()) {
    writer.Append(kClassStreamStart);
    writer.Append(object->classId);
    WriteSizedText(writer, className);
    writer.WriteU32(0);
  }
  WriteSizedText(writer, className);
  object->SetStream(kClassStream, ToString(writer));
}

// Reads a picture whose kind and format have already been read.
std::optional<ObjectPicture> ReadPicture(common::ByteReader& reader, const std::string& format) {
  if (format != kMetafileName && format != kBitmapName && format != kEnhancedName) return std::nullopt;
  const auto width = static_cast<int32_t>(reader.ReadU32()), height = static_cast<int32_t>(reader.ReadU32());
  std::string_view bytes = ReadSizedBytes(reader);
  if (format == kMetafileName) bytes.remove_prefix(std::min<size_t>(kMetafileHeaderSize, bytes.size()));
  return MakeObjectPicture(
      format == kBitmapName ? ObjectPicture::Kind::kBitmap : ObjectPicture::Kind::kMetafile, bytes, width,
      height);
}

void WritePicture(common::ByteWriter& writer, const ObjectPicture& picture) {
  const bool isMetafile = picture.kind == ObjectPicture::Kind::kMetafile;
  WriteSizedText(writer, isMetafile ? kMetafileName : kBitmapName);
  writer.WriteU32(static_cast<uint32_t>(picture.width));
  writer.WriteU32(static_cast<uint32_t>(-picture.height));
  writer.WriteU32(static_cast<uint32_t>(picture.bytes.size()) + (isMetafile ? kMetafileHeaderSize : 0));
  if (isMetafile) {
    writer.WriteU16(kAnisotropicMapping);
    for (const int32_t length : {picture.width, picture.height, 0})
      writer.WriteU16(static_cast<uint16_t>(std::min(length, INT16_MAX)));
  }
  writer.Append(picture.bytes);
}

}  // namespace

std::string GetClassName(const StorageTree& object) {
  const ClassStream stream = ReadClassStream(object);
  if (!stream.className.empty()) return stream.className;
  return object.classId == kPackageId ? kPackageClass : stream.nameForUsers;
}

std::optional<std::string_view> GetNativeData(const StorageTree& object) {
  const std::string* stream = object.FindStream(kNativeStream);
  if (!stream) return std::nullopt;
  return ReadIfIntact([&] {
    common::ByteReader reader = MakeReader(*stream);
    // Some programs include the four bytes of the length field in the length.
    const uint32_t length = reader.ReadU32();
    return std::optional(ReadBytes(reader, length == stream->size() ? reader.Remaining() : length));
  });
}

StorageTree WrapNativeData(const std::string& className, std::string_view native) {
  StorageTree object{.classId = className == kPackageClass ? kPackageId : ClassId{}};
  object.SetStream(kOleStream, std::string(kOleStreamOfEmbedded));
  AddClassName(className, &object);
  common::ByteWriter writer;
  WriteSizedBytes(writer, native);
  object.SetStream(kNativeStream, ToString(writer));
  return object;
}

std::optional<Ole1Object> ReadOle1Object(std::string_view bytes) {
  return ReadIfIntact([&]() -> std::optional<Ole1Object> {
    common::ByteReader reader = MakeReader(bytes);
    reader.Skip(4);
    const uint32_t kind = reader.ReadU32();
    Ole1Object object{.className = ReadSizedText(reader)};
    if (kind == kStaticKind || kind == kPictureKind) {
      object.kind = Ole1Object::Kind::kStatic;
      object.picture = ReadPicture(reader, object.className);
      return object;
    }
    if (kind != kLinkedKind && kind != kEmbeddedKind) return std::nullopt;
    object.topic = ReadSizedText(reader);
    object.item = ReadSizedText(reader);
    if (kind == kEmbeddedKind) object.native = ReadSizedBytes(reader);
    if (kind == kLinkedKind) object.kind = Ole1Object::Kind::kLinked;

    object.picture = ReadIfIntact([&]() -> std::optional<ObjectPicture> {
      if (kind == kLinkedKind) {
        ReadSizedText(reader);
        reader.Skip(8);
      }
      reader.Skip(4);
      return reader.ReadU32() == kNoPicture ? std::nullopt : ReadPicture(reader, ReadSizedText(reader));
    });
    return object;
  });
}

std::optional<StorageTree> Ole1ToStorage(const Ole1Object& object) {
  std::optional<StorageTree> tree = StorageTree();
  if (object.kind == Ole1Object::Kind::kEmbedded) {
    tree = IsCompoundFile(object.native) ? ReadCompoundFile(object.native)
                                         : WrapNativeData(object.className, object.native);
  }
  if (!tree) return std::nullopt;
  AddClassName(object.className, &*tree);
  if (object.picture) CacheObjectPicture(*object.picture, &*tree);
  return tree;
}

std::optional<std::string> StorageToOle1(const StorageTree& object) {
  const std::optional<std::string_view> wrapped = GetNativeData(object);
  const std::optional<std::string> native = wrapped ? std::string(*wrapped) : WriteCompoundFile(object);
  if (!native) return std::nullopt;
  common::ByteWriter writer;
  writer.WriteU32(kOle1Version);
  writer.WriteU32(kEmbeddedKind);
  WriteSizedText(writer, GetClassName(object));
  WriteSizedText(writer, "");
  WriteSizedText(writer, "");
  WriteSizedBytes(writer, *native);

  std::optional<ObjectPicture> picture = FindObjectPicture(object);
  // OLE 1 is older than enhanced metafiles and can't contain them.
  if (picture && platform::IsEnhancedMetafile(picture->bytes)) picture.reset();
  writer.WriteU32(kOle1Version);
  writer.WriteU32(picture ? kPictureKind : kNoPicture);
  if (picture) WritePicture(writer, *picture);
  return ToString(writer);
}

bool IsOle1Header(std::string_view start) {
  if (start.size() < kOle1HeaderSize) return false;
  std::string_view name = start.substr(2, kOle1HeaderSize - 2);
  name = name.substr(0, name.find('\0'));
  return name == "StdFileEditing" || name == "Static";
}

}  // namespace ole
