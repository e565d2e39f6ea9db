// The data of an embedded object is either a compound file or an OLE 1 stream. The object's properties
// describe it:
//
//   "HND"       "Ole" and a zero byte
//   "VERSION"   16 bits: 0x0100 for a stream, 0x0200 for a compound file
//   "LINKED"    one byte
//   "ICONIC"    one byte
//   "STATIC"    one byte; may be missing
//
// The oldest objects have no properties. Their stream starts with a header instead
// (platform/ole/ole1_object_conversion.h).
#include "controls/ole_objects/stored_object.h"

#include <memory>

#include "controls/base/embedded_object_handlers.h"
#include "controls/errors/exceptions_and_error_codes.h"
#include "controls/ole_objects/strings.enu.h"
#include "platform/code_page.h"
#include "platform/ole/data_source.h"
#include "platform/ole/ole1_object_conversion.h"
#include "platform/path.h"

namespace controls {
namespace {

constexpr uint32_t kObjectProperty = 1;
constexpr char kVersion[] = "VERSION", kLinked[] = "LINKED", kIconic[] = "ICONIC", kStatic[] = "STATIC";
constexpr char kStreamFormat = 1, kCompoundFormat = 2;
constexpr uint64_t kMaxPackage = INT32_MAX;

using OpenObject = std::unique_ptr<tagTAVOBJECT, decltype(&Tav_CloseObject)>;

void RequireIntact(bool holds) {
  if (!holds) Fail(ZRCTRL_FAILED, msg::kObjectIsDamaged);
}

// Returns the first few bytes of the property, or an empty string if it is missing.
std::string ReadProperty(tagTAV* infobase, const tagTAVID& id, const char* name) {
  char value[4];
  uint32_t size = 0;
  const int32_t code = Tav_ReadPropertyA(infobase, &id, kObjectProperty, name, value, sizeof value, &size);
  if (code == TAV_NOT_FOUND || code == TAV_END_OF_DATA) return {};
  Check(code);
  return {value, size};
}

std::string ReadObjectData(tagTAV* infobase, const tagTAVID& id) {
  tagTAVOBJECT* opened = nullptr;
  Check(Tav_OpenObject(infobase, &id, TAVOBJECT_DIRECT, &opened));
  const OpenObject object(opened, Tav_CloseObject);
  uint32_t size = 0, read = 0;
  Check(Tav_GetObjectSize(opened, &size));
  std::string bytes(size, '\0');
  if (size > 0) Check(Tav_ReadObject(opened, bytes.data(), size, &read));
  RequireIntact(read == size);
  return bytes;
}

uint32_t CountObjects(tagTAV* infobase) {
  tagTAVITERATOR* created = nullptr;
  Check(Tav_CreateObjectIteratorA(infobase, kOleClass.data(), "*", &created));
  const std::unique_ptr<tagTAVITERATOR, decltype(&Tav_DestroyIterator)> iterator(created,
                                                                                 Tav_DestroyIterator);
  uint32_t count = 0;
  char listed[TAV_NAME_SIZE];
  for (int32_t code = Tav_FindA(created, "", listed); code == TAV_OK; code = Tav_NextA(created, 0, listed))
    ++count;
  return count;
}

struct NewObject {
  std::string name;
  tagTAVID id{};
  tagTAVOBJECT* object = nullptr;
};

// Creates an object whose name consists of "OLE" and a free number. If another user has used a number, it
// isn't free, even if that user hasn't saved yet.
NewObject CreateNumberedObject(tagTAV* infobase) {
  for (uint32_t number = CountObjects(infobase) + 1;; ++number) {
    NewObject created{"OLE" + std::to_string(number)};
    const int32_t code = Tav_CreateObjectA(infobase, kOleClass.data(), created.name.c_str(),
                                           TAVOBJECT_REPLACE, nullptr, &created.id, &created.object);
    if (code == TAV_EXISTS || code == TAV_IN_USE) continue;
    Check(code);
    return created;
  }
}

void WriteProperties(tagTAV* infobase, const tagTAVID& id) {
  const std::string no(1, '\0');
  const std::pair<const char*, std::string> properties[] = {{kHandlerProperty, std::string(kOleClass) + '\0'},
                                                            {kVersion, {'\0', kCompoundFormat}},
                                                            {kLinked, no},
                                                            {kIconic, no},
                                                            {kStatic, no}};
  for (const auto& [name, value] : properties) {
    Check(Tav_WritePropertyA(infobase, &id, kObjectProperty, name, value.data(),
                             static_cast<uint32_t>(value.size())));
  }
}

}  // namespace

StoredObject ReadStoredObject(tagTAV* infobase, const tagTAVID& id) {
  std::string bytes = ReadObjectData(infobase, id);
  StoredObject stored;
  char format;
  if (const std::string version = ReadProperty(infobase, id, kVersion); !version.empty()) {
    RequireIntact(version.size() >= 2 && ReadProperty(infobase, id, kLinked).size() == 1 &&
                  ReadProperty(infobase, id, kIconic).size() == 1);
    const std::string isStatic = ReadProperty(infobase, id, kStatic);
    stored.isStatic = isStatic.size() == 1 && isStatic[0] != 0;
    format = version[1];
  } else {
    RequireIntact(ole::IsOle1Header(bytes) && bytes[0] == kStreamFormat);
    format = kStreamFormat;
    bytes.erase(0, ole::kOle1HeaderSize);
  }

  std::optional<ole::StorageTree> tree;
  if (format != kStreamFormat) {
    tree = ole::ReadCompoundFile(std::move(bytes));
  } else if (const std::optional<ole::Ole1Object> stream = ole::ReadOle1Object(bytes)) {
    stored.isStatic |= stream->kind == ole::Ole1Object::Kind::kStatic;
    tree = ole::Ole1ToStorage(*stream);
  }
  RequireIntact(tree.has_value());
  stored.className = ole::GetClassName(*tree);
  stored.picture = ole::FindObjectPicture(*tree);
  stored.package = ole::ReadPackage(*tree);
  return stored;
}

ole::PackagedFile ReadPackageFromFile(const std::string& path) {
  const ole::SourcePtr source = ole::OpenFileSource(path);
  ole::PackagedFile package{platform::GetFileName(path)};
  if (source && source->Size() < kMaxPackage) package.file = source->ReadAll();
  if (!package.file) Fail(ZRCTRL_FAILED, msg::kFileUnreadableOrTooLarge, {path});
  if (!platform::IsUtf8(package.name)) package.name = platform::ToUtf8(package.name);
  return package;
}

tagTAVID StorePackage(tagTAV* infobase, const ole::PackagedFile& package) {
  const std::optional<std::string> bytes =
      ole::WriteCompoundFile(ole::MakePackage(package.name, *package.file));
  if (!bytes) Fail(ZRCTRL_FAILED, msg::kFileUnreadableOrTooLarge, {package.name});

  const NewObject created = CreateNumberedObject(infobase);
  try {
    OpenObject object(created.object, Tav_CloseObject);
    Check(Tav_WriteObject(created.object, bytes->data(), static_cast<uint32_t>(bytes->size())));
    Check(Tav_CloseObject(object.release()));
    WriteProperties(infobase, created.id);
  } catch (...) {
    Tav_DestroyObjectA(infobase, kOleClass.data(), created.name.c_str());
    throw;
  }
  return created.id;
}

}  // namespace controls
