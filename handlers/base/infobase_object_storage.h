// Reads and writes files, and objects in infobases. Functions throw if they fail, unless a comment says
// otherwise.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "handlers/base/import_and_export_progress.h"
#include "handlers/decoded_image.h"

namespace handlers {

constexpr size_t kAllBytes = SIZE_MAX;

// Refers to an object in an infobase. The functions open the object only while they read or write it, because
// the infobase can't be saved while one of its objects is open.
struct StoredObject {
  // Returns the first `maxBytes` bytes, or the entire object if it is smaller.
  std::string Read(size_t maxBytes = kAllBytes) const;
  // Throws if the data is too large to be displayed. Even an object that takes up little space in the
  // infobase can be too large, because it may be compressed.
  void CheckSize() const;
  // Replaces the object's data.
  void Write(std::string_view bytes) const;
  std::string Name() const;
  // Returns nullopt if the property is missing or can't be read.
  std::optional<std::string> ReadProperty(const char* name) const;
  void WriteProperty(const char* name, std::string_view value) const;
  // Returns the size that is stored in the object's kSizeProperty. Returns nullopt if the property is
  // missing, or if the width or height is 0.
  std::optional<TwipSize> ReadSizeProperty() const;

  tagTAV* infobase;
  tagTAVID id;
};

// A part of an open object.
struct Extent {
  uint32_t offset, size;
};
Extent GetFullExtent(tagTAVOBJECT* stream);
// Reads up to `maxBytes` bytes at `offset`. Fails if the object was opened with TAVOBJECT_DIRECT, which
// doesn't allow seeking.
std::string ReadStreamAt(tagTAVOBJECT* stream, uint32_t offset, size_t maxBytes);

// The data and properties of a new object.
struct Content {
  std::string bytes;
  std::optional<TwipSize> size;                                 // value of kSizeProperty
  std::vector<std::pair<std::string, std::string>> properties;  // names and values of other properties
};

// Creates an object that belongs to this handler. If an error occurs, no incomplete object remains. If the
// name is taken, the error code is TAV_EXISTS.
StoredObject CreateObject(tagTAV* infobase, const char* handler, const std::string& name,
                          const tagTAVID* requestedId, const Content& content, CObjStatus& status);
// Returns the value of kSizeProperty for this size. Sizes that are too large to be stored are scaled down
// proportionally.
std::string MakeSizeProperty(TwipSize size);

// Returns up to `maxBytes` bytes from the beginning of the file. Throws if the path leads to a device or a
// pipe.
std::string ReadFile(const std::string& path, size_t maxBytes = kAllBytes);
// Writes the bytes to a temporary file, and then replaces the file `path` with it. Before that, calls
// `beforeReplacing`, which can write a second file that belongs to this one. If an error occurs or
// `beforeReplacing` throws, the existing file remains unchanged.
void WriteFile(const std::string& path, std::string_view bytes, CObjStatus& status,
               const std::function<void()>& beforeReplacing = {});

// The data of a bitmap object begins with a 16-bit number, and so does the data of a metafile object in an
// older infobase. If this number is 0, the next 260 bytes contain the path of a picture file outside the
// infobase. Otherwise, the picture's data follows.
constexpr size_t kLinkFlagSize = 2;
constexpr size_t kLinkSize = kLinkFlagSize + 260;
constexpr std::string_view kEmbeddedFlag{"\1\0", kLinkFlagSize};
std::optional<std::string> GetLinkedPath(std::string_view objectHead);

}  // namespace handlers
