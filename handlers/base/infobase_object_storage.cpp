#include "handlers/base/infobase_object_storage.h"

#include <filesystem>

#include "handlers/strings.enu.h"
#include "platform/file_replacement.h"
#include "platform/little_endian_reader.h"
#include "platform/path.h"

namespace handlers {
namespace {

constexpr uint32_t kOfObject = 1;  // tells the property functions that an ID belongs to an object
constexpr size_t kBlockSize = 8192;
constexpr uint64_t kMaxObjectSize = INT32_MAX;
constexpr uint32_t kMaxShownSize = 256 << 20;

struct Closer {
  void operator()(tagTAVOBJECT* stream) const { Tav_CloseObject(stream); }
};
using OpenStream = std::unique_ptr<tagTAVOBJECT, Closer>;

// Passes the bytes to `put`. They are split into blocks only if the caller wants to be notified of the
// progress.
void Copy(std::string_view bytes, CObjStatus& status,
          const std::function<void(size_t at, std::string_view)>& put) {
  const size_t block = status.HasListener() ? std::max(kBlockSize, bytes.size() / 100) : bytes.size();
  for (size_t at = 0; at < bytes.size(); at += block) {
    put(at, bytes.substr(at, block));
    status.Post(static_cast<int32_t>(std::min(at + block, bytes.size()) * 100 / bytes.size()));
  }
}

// Reads up to `maxBytes` bytes from the stream, whose current position must be `offset`. `offset` is only
// used to calculate how many bytes are left.
std::string ReadStream(tagTAVOBJECT* stream, uint32_t offset, size_t maxBytes) {
  const uint32_t size = GetFullExtent(stream).size;
  std::string bytes(std::min<size_t>(size - std::min(offset, size), maxBytes), '\0');
  uint32_t read = 0;
  if (!bytes.empty())
    Obj_XvtTavError(Tav_ReadObject(stream, bytes.data(), static_cast<uint32_t>(bytes.size()), &read));
  if (read != bytes.size()) Obj_Error(msg::kCannotReadObject);
  return bytes;
}

[[noreturn]] void FailToWrite(uint32_t message, const std::string& path) {
  throw common::CException(kObjFileNotWritten, Text(message, {path}));
}

}  // namespace

Extent GetFullExtent(tagTAVOBJECT* stream) {
  Extent whole{};
  Obj_XvtTavError(Tav_GetObjectSize(stream, &whole.size));
  return whole;
}

std::string ReadStreamAt(tagTAVOBJECT* stream, uint32_t offset, size_t maxBytes) {
  Obj_XvtTavError(Tav_SeekObject(stream, static_cast<int32_t>(offset), 0, nullptr));
  return ReadStream(stream, offset, maxBytes);
}

std::string StoredObject::Read(size_t maxBytes) const {
  tagTAVOBJECT* stream = nullptr;
  Obj_XvtTavError(Tav_OpenObject(infobase, &id, TAVOBJECT_DIRECT, &stream));
  return ReadStream(OpenStream(stream).get(), 0, maxBytes);
}

void StoredObject::CheckSize() const {
  tagTAVOBJECT* stream = nullptr;
  Obj_XvtTavError(Tav_OpenObject(infobase, &id, TAVOBJECT_DIRECT, &stream));
  if (GetFullExtent(OpenStream(stream).get()).size > kMaxShownSize) Obj_Error(msg::kImportFailed);
}

void StoredObject::Write(std::string_view bytes) const {
  tagTAVOBJECT* stream = nullptr;
  Obj_XvtTavError(Tav_OpenObject(infobase, &id, TAVOBJECT_WRITE, &stream));
  OpenStream open(stream);
  Obj_XvtTavError(Tav_WriteObject(stream, bytes.data(), static_cast<uint32_t>(bytes.size())));
  Obj_XvtTavError(Tav_CloseObject(open.release()));
}

std::optional<std::string> StoredObject::ReadProperty(const char* name) const {
  uint32_t size = 0;
  const int32_t code = Tav_GetPropertySizeA(infobase, &id, kOfObject, name, &size);
  if (code == TAV_END_OF_DATA) return "";
  std::string value(size, '\0');
  if (code != TAV_OK ||
      Tav_ReadPropertyA(infobase, &id, kOfObject, name, value.data(), size, nullptr) != TAV_OK)
    return std::nullopt;
  return value;
}

void StoredObject::WriteProperty(const char* name, std::string_view value) const {
  Obj_XvtTavError(
      Tav_WritePropertyA(infobase, &id, kOfObject, name, value.data(), static_cast<uint32_t>(value.size())));
}

std::string StoredObject::Name() const {
  char name[TAV_PATH_SIZE] = "";
  Obj_XvtTavError(Tav_GetObjectNameA(infobase, &id, name));
  return name;
}

std::optional<TwipSize> StoredObject::ReadSizeProperty() const {
  char value[4] = {};
  if (Tav_ReadPropertyA(infobase, &id, kOfObject, kSizeProperty, value, sizeof value, nullptr) != TAV_OK)
    return std::nullopt;
  platform::LittleEndianReader in({value, sizeof value});
  const TwipSize size{in.ReadU16(), in.ReadU16()};
  return size.width && size.height ? std::optional(size) : std::nullopt;
}

std::string MakeSizeProperty(TwipSize size) {
  const int64_t longer = std::max({size.width, size.height, int64_t{UINT16_MAX}});
  const auto fitted = [&](int64_t side) {
    return std::max<int64_t>((side * UINT16_MAX + longer / 2) / longer, 1);
  };
  std::string value;
  platform::AppendLittleEndian<uint16_t>(&value, {fitted(size.width), fitted(size.height)});
  return value;
}

StoredObject CreateObject(tagTAV* infobase, const char* handler, const std::string& name,
                          const tagTAVID* requestedId, const Content& content, CObjStatus& status) {
  StoredObject object{infobase};
  tagTAVOBJECT* stream = nullptr;
  Obj_XvtTavError(Tav_CreateObjectA(infobase, kHandlerObjectsClass, name.c_str(), TAVOBJECT_REPLACE,
                                    requestedId, &object.id, &stream));
  try {
    OpenStream open(stream);
    Copy(content.bytes, status, [&](size_t, std::string_view block) {
      Obj_XvtTavError(Tav_WriteObject(stream, block.data(), static_cast<uint32_t>(block.size())));
    });
    Obj_XvtTavError(Tav_CloseObject(open.release()));
    object.WriteProperty(kHandlerProperty, std::string(handler) + '\0');
    if (content.size) object.WriteProperty(kSizeProperty, MakeSizeProperty(*content.size));
    for (const auto& [property, value] : content.properties) object.WriteProperty(property.c_str(), value);
  } catch (...) {
    Tav_DestroyObjectA(infobase, kHandlerObjectsClass, name.c_str());
    throw;
  }
  return object;
}

std::string ReadFile(const std::string& path, size_t maxBytes) {
  std::error_code ignored;
  platform::CFile file;
  if (!std::filesystem::is_regular_file(platform::ToNativePath(path), ignored) ||
      file.TryOpen(platform::kOpenShared | platform::kOpenSequential, path) != 0)
    Obj_Error(msg::kCannotOpen, {path});
  const uint64_t size = std::min<uint64_t>(file.GetSize(), maxBytes);
  if (size > kMaxObjectSize || file.SystemError() != 0) Obj_Error(msg::kCannotRead, {path});
  std::string bytes(size, '\0');
  if (file.ReadAt(0, bytes.data(), size) != size) Obj_Error(msg::kCannotRead, {path});
  return bytes;
}

void WriteFile(const std::string& path, std::string_view bytes, CObjStatus& status,
               const std::function<void()>& beforeReplacing) {
  platform::FileReplacement replacement;
  if (replacement.Begin(path) != 0) FailToWrite(msg::kCannotCreate, path);
  Copy(bytes, status, [&](size_t at, std::string_view block) {
    if (!replacement.GetFile().WriteAt(at, block.data(), block.size())) FailToWrite(msg::kCannotWrite, path);
  });
  if (beforeReplacing) beforeReplacing();
  if (replacement.Commit() != 0) FailToWrite(msg::kCannotWrite, path);
}

std::optional<std::string> GetLinkedPath(std::string_view objectHead) {
  platform::LittleEndianReader in(objectHead);
  if (in.ReadU16() != 0) return std::nullopt;
  if (in.HasReadPastEnd()) throw common::CException(TAV_END_OF_DATA, Text(msg::kObjectTooShort));
  const std::string_view path = in.ReadBytes(kLinkSize - kLinkFlagSize);
  if (path.find('\0') == path.npos) Obj_Error(msg::kNoLinkedPath);
  return std::string(path.substr(0, path.find('\0')));
}

}  // namespace handlers
