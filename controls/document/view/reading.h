// Records from the manager. What can't be read becomes a record that shows the error.
#pragma once

#include "controls/document/text/record.h"
#include "manager/tav.h"

namespace document {

// Every record of an infobase, whatever its windows show.
class AllRecords {
 public:
  explicit AllRecords(tagTAV* infobase);
  // The same by a binder that is there. A new one first brings the index up to date, which may take long.
  explicit AllRecords(tagTAVBINDER* binder);
  ~AllRecords();
  AllRecords(const AllRecords&) = delete;
  AllRecords& operator=(const AllRecords&) = delete;

  tagTAVPAGE* Page() const { return page_; }
  // The one that stands so far above another; none where they begin.
  tagTAVID GetIdAbove(const tagTAVID& record, uint32_t distance) const;

 private:
  tagTAVPAGE* page_ = nullptr;
  tagTAVBINDER* binder_ = nullptr;  // its own
};

Record ReadPageRecord(tagTAVPAGE* page, uint32_t index);
Record ReadStoredText(tagTAVREAD* reader);

// The stored text of an object, which it closes.
struct ObjectReader : tagTAVREAD {
  explicit ObjectReader(tagTAVOBJECT* opened) : tagTAVREAD{Read}, object(opened, Tav_CloseObject) {}
  static uint32_t Read(tagTAVREAD* reader, void* buffer, uint32_t size) {
    uint32_t read = 0;
    Tav_ReadObject(static_cast<ObjectReader*>(reader)->object.get(), buffer, size, &read);
    return read;
  }

  std::unique_ptr<tagTAVOBJECT, int32_t (*)(tagTAVOBJECT*)> object;
};

struct BytesReader : tagTAVREAD {
  explicit BytesReader(std::string_view bytes) : tagTAVREAD{Read}, rest(bytes) {}
  static uint32_t Read(tagTAVREAD* reader, void* buffer, uint32_t size) {
    std::string_view& rest = static_cast<BytesReader*>(reader)->rest;
    const size_t count = rest.copy(static_cast<char*>(buffer), size);
    rest.remove_prefix(count);
    return static_cast<uint32_t>(count);
  }

  std::string_view rest;
};

}  // namespace document
