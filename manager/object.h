// An open object. Objects are named blocks of data in an infobase.
#pragma once

#include <optional>
#include <string>

#include "manager/embedded_object_edit_buffer.h"
#include "manager/infobase.h"

namespace manager {

class CObject : public tagTAVOBJECT {
 public:
  static CObject& Create(CInfobase& infobase, const char* className, const char* name, uint32_t mode,
                         const tagTAVID* requestedId, tagTAVID* id);
  static CObject& Open(CInfobase& infobase, const tagTAVID& id, uint32_t mode);
  // Stores the changes, and notifies the infobase's event handlers. If the changes can't be stored, or if an
  // earlier write has failed, the object keeps its old content.
  static void Close(CObject& object);

  uint32_t Read(void* buffer, uint32_t count);
  void Write(const void* bytes, uint32_t count);
  uint32_t Seek(int32_t offset, uint32_t origin);
  uint32_t GetSize() const { return size_; }
  void SetSize(uint32_t size);

  // An infobase can't be saved while an object is accessed directly instead of through a copy.
  bool BlocksCommit() const { return !(mode_ & TAVOBJECT_WRITE) && mode_ != TAVOBJECT_READ; }
  // Stores the changes without closing the object. Does nothing if an earlier write has failed.
  void Flush();
  // Closes the object on the server without storing the changes.
  void Discard();

  CObject(CInfobase& infobase, const tagTAVID& id, uint32_t mode)
      : infobase(infobase), id_(id), mode_(mode) {}
  CInfobase& infobase;

 private:
  bool IsWritable() const { return mode_ & (TAVOBJECT_WRITE | TAVOBJECT_REPLACE); }
  void OpenOnServer(uint32_t access);
  void CloseOnServer(bool keepChanges);
  void CopyFromServer();
  void MarkChanged();
  void RunAndKeepFailure(const std::function<void()>& work);
  std::string Name() const;

  tagTAVID id_;
  uint32_t mode_;
  std::string className_, name_;  // only set for new objects
  bool isNew_ = false;
  std::optional<EmbeddedObjectEditBuffer> copy_;
  tagSRVOBJECT* handle_ = nullptr;
  bool isChanged_ = false;  // the copy contains changes that the server doesn't have
  bool wasChanged_ = false;
  std::exception_ptr failure_;  // the last error when writing or changing the size
  uint32_t size_ = 0;
  uint32_t offset_ = 0;
};

}  // namespace manager
