// The bytes of objects and files. All of these throw when they fail.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "handlers/frame/status.h"
#include "handlers/image.h"

namespace handlers {

constexpr size_t kAllBytes = SIZE_MAX;

// An object of an infobase. It is open only while it is read, since an open one keeps the infobase from
// saving.
struct StoredObject {
  // From its start, as many as it has.
  std::string Read(size_t maxBytes = kAllBytes) const;
  // Throws when the data is too large to be shown. Packed, it may take little room in the infobase.
  void CheckSize() const;
  // Replaces its data.
  void Write(std::string_view bytes) const;
  std::string Name() const;
  // None when it is missing or cannot be read.
  std::optional<std::string> ReadProperty(const char* name) const;
  void WriteProperty(const char* name, std::string_view value) const;
  // None when the property is missing or has a side of 0.
  std::optional<TwipSize> ReadSizeProperty() const;

  tagTAV* infobase;
  tagTAVID id;
};

// A part of an open object.
struct Extent {
  uint32_t offset, size;
};
Extent GetFullExtent(tagTAVOBJECT* stream);
// Of an open object that can seek, as many as it has.
std::string ReadStreamAt(tagTAVOBJECT* stream, uint32_t offset, size_t maxBytes);

// What a new object consists of.
struct Content {
  std::string bytes;
  std::optional<TwipSize> size;                                 // for kSizeProperty
  std::vector<std::pair<std::string, std::string>> properties;  // further ones, with their names
};

// Makes an object of a handler's class, whole or not at all. A name that is taken fails with TAV_EXISTS.
StoredObject CreateObject(tagTAV* infobase, const char* handler, const std::string& name,
                          const tagTAVID* requestedId, const Content& content, CObjStatus& status);
// The value of kSizeProperty. A size too large for it is scaled down in proportion.
std::string MakeSizeProperty(TwipSize size);

// Only a regular file is read, never a device or a pipe.
std::string ReadFile(const std::string& path, size_t maxBytes = kAllBytes);
// Replaces the file when all is written; else what was there stays. So it does when `beforeReplacing`
// throws, which may write a file that belongs to this one.
void WriteFile(const std::string& path, std::string_view bytes, CObjStatus& status,
               const std::function<void()>& beforeReplacing = {});

// Bitmaps, and the metafiles of older infobases, begin with a word: 0 when the 260 bytes behind it name an
// outside file, else the data follows.
constexpr size_t kLinkFlagSize = 2;
constexpr size_t kLinkSize = kLinkFlagSize + 260;
constexpr std::string_view kEmbeddedFlag{"\1\0", kLinkFlagSize};
std::optional<std::string> GetLinkedPath(std::string_view objectHead);

}  // namespace handlers
