// The object handlers, as the infobase writer and reader use them.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "common/link_data.h"
#include "filters/framework/infobase/host.h"
#include "uikit/base/handler_library.h"

namespace framework::infobase {

// What can fail gives 0, the handler's code, or TFERR_NOT_HANDLED when the handler does not offer it.
class Handler {
 public:
  explicit Handler(std::unique_ptr<uikit::HandlerLibrary> library) : library_(std::move(library)) {}

  std::string ErrorText() const { return library_->ErrorText(); }

  int32_t LoadFromFile(tagTAV* infobase, const char* name, const tagTAVID* requestedId, const char* format,
                       const char* path) const;
  bool CanStoreToFile() const;
  int32_t StoreToFile(tagTAV* infobase, const tagTAVID& id, const char* format, const char* path) const;

  struct Size {
    int32_t width = 0, height = 0;
  };
  std::optional<Size> GetObjectSize(tagTAV* infobase, const tagTAVID& id) const;

  // Of a hypergraphic; as many as can be read.
  std::vector<common::LinkData> ReadLinks(tagTAV* infobase, const tagTAVID& id) const;
  int32_t LoadLinks(tagTAV* infobase, const tagTAVID& id, const char* path) const;
  // Links that know their target by its name alone are given its ID.
  int32_t ResolveLinkTargets(tagTAV* infobase, const tagTAVID& id) const;

 private:
  std::unique_ptr<uikit::HandlerLibrary> library_;
};

struct FoundHandler {
  const Handler* handler = nullptr;
  bool isMissing = false;  // else, without a handler, it refused to start, and that is logged
};
// A handler is started at its first use, and kept until the tool session ends.
FoundHandler FindHandler(const Host& host, const char* name);

}  // namespace framework::infobase
