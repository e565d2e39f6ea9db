// Gives the infobase writer and reader access to object handlers. An object handler is a library that loads,
// saves and displays a class of objects, such as pictures.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "common/link_data.h"
#include "filters/framework/infobase/filter_error_logger.h"
#include "uikit/base/loaded_object_handler.h"

namespace framework::infobase {

// Functions that can fail return 0, the handler's error code, or TFERR_NOT_HANDLED if the handler doesn't
// support the operation.
class EmbeddedObjectHandler {
 public:
  explicit EmbeddedObjectHandler(std::unique_ptr<uikit::LoadedObjectHandler> library)
      : library_(std::move(library)) {}

  std::string GetErrorText() const { return library_->GetLastErrorText(); }

  int32_t LoadFromFile(tagTAV* infobase, const char* name, const tagTAVID* requestedId, const char* format,
                       const char* path) const;
  bool CanStoreToFile() const;
  int32_t StoreToFile(tagTAV* infobase, const tagTAVID& id, const char* format, const char* path) const;

  struct Size {
    int32_t width = 0, height = 0;
  };
  std::optional<Size> GetObjectSize(tagTAV* infobase, const tagTAVID& id) const;

  // Returns the links in a hypergraphic, which is a picture with clickable regions. If it is damaged, returns
  // only the links that can be read.
  std::vector<common::LinkData> ReadLinks(tagTAV* infobase, const tagTAVID& id) const;
  int32_t LoadLinks(tagTAV* infobase, const tagTAVID& id, const char* path) const;
  // For links that contain only the name of their target, finds the target and stores its ID.
  int32_t ResolveLinkTargets(tagTAV* infobase, const tagTAVID& id) const;

 private:
  std::unique_ptr<uikit::LoadedObjectHandler> library_;
};

struct FoundHandler {
  // null if the handler isn't available. `isMissing` is then true if it isn't installed, and false if it
  // could not be started. If it could not be started, the reason has already been logged.
  const EmbeddedObjectHandler* handler = nullptr;
  bool isMissing = false;
};
// Returns the handler for a class of objects. It is started when it is first used, and remains loaded until
// the tool session ends.
FoundHandler FindHandler(const FilterErrorLogger& host, const char* className);

}  // namespace framework::infobase
