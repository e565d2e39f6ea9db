// Reads records from the manager. If a record can't be read, the result is a record that contains the error
// message.
#pragma once

#include "controls/document/text/formatted_record_text.h"
#include "manager/tav.h"

namespace document {

// A page that contains all records of an infobase, even if its windows show only some of them.
class AllRecords {
 public:
  explicit AllRecords(tagTAV* infobase);
  // Uses an existing binder, which is an open query. This can be much faster, because a new binder first
  // updates the index.
  explicit AllRecords(tagTAVBINDER* binder);
  ~AllRecords();
  AllRecords(const AllRecords&) = delete;
  AllRecords& operator=(const AllRecords&) = delete;

  tagTAVPAGE* Page() const { return page_; }
  // Returns the ID of the record that is `distance` records above the given one. Returns an empty ID if there
  // is none.
  tagTAVID GetIdAbove(const tagTAVID& record, uint32_t distance) const;

 private:
  tagTAVPAGE* page_ = nullptr;
  tagTAVBINDER* binder_ = nullptr;  // only set if it was created by this object
};

Record ReadPageRecord(tagTAVPAGE* page, uint32_t index);
Record ReadStoredText(tagTAVREAD* reader);

// Reads stored text from an object in the infobase, and closes the object afterward.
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
