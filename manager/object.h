// An open object: named bytes of an infobase.
#pragma once

#include <optional>
#include <string>

#include "manager/infobase.h"
#include "manager/object_copy.h"

namespace manager {

class CObject : public tagTAVOBJECT {
 public:
  static CObject& Create(CInfobase& infobase, const char* className, const char* name, uint32_t mode,
                         const tagTAVID* requestedId, tagTAVID* id);
  static CObject& Open(CInfobase& infobase, const tagTAVID& id, uint32_t mode);
  // Stores what was written and tells the infobase's handlers. On a failure, of this or an earlier write, the
  // object keeps its old content.
  static void Close(CObject& object);

  uint32_t Read(void* buffer, uint32_t count);
  void Write(const void* bytes, uint32_t count);
  uint32_t Seek(int32_t offset, uint32_t origin);
  uint32_t GetSize() const { return size_; }
  void SetSize(uint32_t size);

  // An object that is written where it lies can't be saved half-way.
  bool BlocksCommit() const { return !(mode_ & TAVOBJECT_WRITE) && mode_ != TAVOBJECT_READ; }
  // Stores a changed copy, which stays open. One that lacks a part is passed over.
  void Flush();
  // Gives up whatever was written.
  void Discard();

  CObject(CInfobase& infobase, const tagTAVID& id, uint32_t mode)
      : infobase(infobase), id_(id), mode_(mode) {}
  CInfobase& infobase;

 private:
  bool IsWritable() const { return mode_ & (TAVOBJECT_WRITE | TAVOBJECT_REPLACE); }
  void OpenOnServer(uint32_t access);
  void CloseOnServer(bool keepChanges);
  void LoadCopy();
  void MarkChanged();
  void RunAndKeepFailure(const std::function<void()>& work);
  std::string Name() const;

  tagTAVID id_;
  uint32_t mode_;
  std::string className_, name_;  // of a new object
  bool isNew_ = false;
  std::optional<ObjectCopy> copy_;
  tagSRVOBJECT* handle_ = nullptr;
  bool isChanged_ = false;  // the copy has what the server lacks
  bool wasChanged_ = false;
  std::exception_ptr failure_;  // of the last write or change of size that failed
  uint32_t size_ = 0;
  uint32_t offset_ = 0;
};

}  // namespace manager
