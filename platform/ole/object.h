// An embedded object in its two forms: a storage, and the older OLE 1 stream that RTF holds.
#pragma once

#include "platform/ole/presentation.h"

namespace ole {

constexpr char kPackageClass[] = "Package";

// "Word.Document.8", or else what its program calls it; empty when the storage does not say.
std::string GetClassName(const Tree& object);
// The data of an object that is no storage by nature; none for others. It lies in the tree.
std::optional<std::string_view> GetNativeData(const Tree& object);
// The storage of such an object.
Tree WrapNativeData(const std::string& className, std::string_view native);

struct Ole1Object {
  enum class Kind { kEmbedded, kLinked, kStatic };
  bool operator==(const Ole1Object&) const = default;

  Kind kind = Kind::kEmbedded;
  std::string className;
  std::string topic;  // of a link: its source, which is never opened
  std::string item;
  std::string native;  // of an embedded one
  std::optional<Presentation> picture;
};

// None when it is damaged. A picture that is missing, damaged or of a device's own format is only left out.
std::optional<Ole1Object> ReadOle1(std::string_view bytes);
// With its picture. Of a link or a static object only class and picture remain. None when the native data is
// a damaged compound file.
std::optional<Tree> Ole1ToStorage(const Ole1Object& object);
// The stream of an embedded object. None when the storage cannot be written.
std::optional<std::string> StorageToOle1(const Tree& object);

// The oldest objects of infobases have a head before their stream: a version of 2 bytes, the high one first,
// and the name of their protocol in 16.
constexpr size_t kOle1HeaderSize = 18;
bool IsOle1Header(std::string_view start);

}  // namespace ole
