// Sends objects, such as pictures, to the writer as files. Each is sent only once: either when it is first
// used, or together with all others before the records.
#pragma once

#include <optional>
#include <string>

#include "filters/framework/infobase/handlers.h"
#include "filters/framework/infobase/stored.h"
#include "filters/framework/reader/source.h"
#include "platform/temp_folder.h"

namespace framework::infobase {

class ObjectExport {
 public:
  explicit ObjectExport(const Source& source) : source_(source) {}

  enum class Kind { kNone, kByHandler, kOle, kVersion31, kClassObject };
  struct Exported {
    Kind kind = Kind::kNone;  // how the text can refer to the object
    // The writer's result, or an error that occurred before the object was sent.
    int32_t result = 0;

    // Reports whether the writer has an object of this name now, so that links can refer to it.
    bool IsAvailable() const { return result == 0 || result == TFERR_NOT_REDEFINED; }
  };
  // These functions export an object if that hasn't been done yet.
  Exported ExportObject(const tagTAVID& id, const char* name);
  Exported ExportDataObject(const tagTAVID& id, const char* name);

  void ExportTemplates();
  // Exports all objects of the classes that `ExportObject` and `ExportDataObject` handle.
  void ExportAll();
  // Returns true only when it is first called for an object. Used for objects that are sent as text instead
  // of being exported.
  bool IsFirstUse(const tagTAVID& id) { return exported_.insert(id).second; }
  // Must be called for each new output, because it doesn't contain any objects yet.
  void Reset();

  // Calls `visit` for each object of a class. Stops if the result shows that the writer doesn't want any more
  // of them.
  void ForEachObjectOfClass(const char* className,
                            const std::function<int32_t(const tagTAVID&, const char*)>& visit);
  // Returns the name of an object's handler, or an empty string if it has none.
  std::string GetHandlerName(const tagTAVID& id) const;

 private:
  class Transfer;

  bool NeedsExport(const tagTAVID& id);
  Kind DefaultKind() const { return source_.acceptsVersion31Objects ? Kind::kVersion31 : Kind::kByHandler; }
  Exported ExportClassObject(const char* className, const tagTAVID& id, const char* name);
  Exported ExportByHandler(const tagTAVID& id, const char* name);
  Exported ExportWithoutHandler(const tagTAVID& id, const char* name, const std::string& handlerName);
  Exported OfferToWriter(const char* name, FLTOBJECTDEF& block) const;
  int32_t SendDefinition(Kind kind, const char* name, const FLTOBJECTDEF& block) const;
  void SetObjectSize(const Handler& handler, const tagTAVID& id, FLTOBJECTDEF& block) const;
  std::optional<std::string> FindLinkedFile(const tagTAVID& id, const std::string& handlerName) const;
  std::optional<std::string> FindOriginalFile(const tagTAVID& id) const;
  std::string FindFileType(const tagTAVID& id) const;
  void ExportLinkedObjects(const Handler& handler, const tagTAVID& id);
  int32_t ExportOle(const tagTAVID& id, const char* name);
  int32_t DefineClassObject(const char* className, const tagTAVID& id, const char* name, FLTOBJECTDEF block);
  int32_t ExportTemplate(const tagTAVID& id, const char* name);
  int32_t SendBytes(TFCODE code, const void* data, const tagTAVID& id, const FLTOBJECTNAME& objectName,
                    FLTOBJECTDEF& block);
  int32_t WriteBytes(const tagTAVID& id, const std::string& path) const;
  std::string MakeTempPath();

  const Source& source_;
  IdSet exported_;
  bool allAreExported_ = false;
  std::vector<tagTAVID> linked_;  // objects in hypergraphics that are still to be exported
  bool isFollowingLinks_ = false;
  platform::TempFolder folder_;
  uint32_t lastTempFile_ = 0;
};

}  // namespace framework::infobase
