// Embedded objects are stored in two formats: as a storage in a compound file, or as an OLE 1 stream, which
// is older and is used in RTF files. The native data of an object is its content in the format of the program
// that created it.
#pragma once

#include "platform/ole/object_picture.h"

namespace ole {

constexpr char kPackageClass[] = "Package";

// Returns a class name such as "Word.Document.8". If the object doesn't contain one, returns the name that
// users see, or an empty string if this is missing too.
std::string GetClassName(const StorageTree& object);
// Returns the native data of an object whose storage only serves as a wrapper for this data (see
// `WrapNativeData`). Returns std::nullopt for other objects, whose content is the storage itself. The result
// is only valid as long as `object` exists.
std::optional<std::string_view> GetNativeData(const StorageTree& object);
// Creates a storage that contains native data.
StorageTree WrapNativeData(const std::string& className, std::string_view native);

struct Ole1Object {
  enum class Kind { kEmbedded, kLinked, kStatic };
  bool operator==(const Ole1Object&) const = default;

  Kind kind = Kind::kEmbedded;
  std::string className;
  std::string topic;  // for links: the linked file, which is never opened
  std::string item;
  std::string native;  // for embedded objects
  std::optional<ObjectPicture> picture;
};

// Returns std::nullopt if the object is damaged. If only its picture is missing, damaged or in a
// device-dependent format, returns the object without a picture.
std::optional<Ole1Object> ReadOle1Object(std::string_view bytes);
// Converts an object and its picture to a storage. Links and static objects have no native data, so only
// their class name and picture are stored. Returns std::nullopt if the native data is a damaged compound
// file.
std::optional<StorageTree> Ole1ToStorage(const Ole1Object& object);
// Converts an embedded object to an OLE 1 stream. Returns std::nullopt if the storage can't be written.
std::optional<std::string> StorageToOle1(const StorageTree& object);

// In the oldest objects in infobases, the OLE 1 stream is preceded by a header. It consists of a version (2
// bytes, big-endian) and the name of a protocol (16 bytes).
constexpr size_t kOle1HeaderSize = 18;
bool IsOle1Header(std::string_view start);

}  // namespace ole
