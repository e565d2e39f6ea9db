// Objects go to the writer as files, each once: when the first use is met, or all before the records.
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
    Kind kind = Kind::kNone;  // as which it can be placed in the text
    int32_t result = 0;       // the writer's, or why it was not asked

    // The writer has an object of that name now, so that links can lead to it.
    bool IsAvailable() const { return result == 0 || result == TFERR_NOT_REDEFINED; }
  };
  // These export the object unless that has been done.
  Exported ExportObject(const tagTAVID& id, const char* name);
  Exported ExportDataObject(const tagTAVID& id, const char* name);

  void ExportTemplates();
  // Those that `Provide` and `ProvideData` are asked for.
  void ExportAll();
  // True when it is first asked about an object. For objects that are sent as text, and not exported.
  bool IsFirstUse(const tagTAVID& id) { return exported_.insert(id).second; }
  // For a new output, which has none yet.
  void Reset();

  // Until `take` gives an answer of the writer that speaks for the rest too.
  void ForEachObjectOfClass(const char* className,
                            const std::function<int32_t(const tagTAVID&, const char*)>& visit);
  // The name of an object's handler; empty when it has none.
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
  std::vector<tagTAVID> linked_;  // what hypergraphics lead to, and has yet to be looked at
  bool isFollowingLinks_ = false;
  platform::TempFolder folder_;
  uint32_t lastTempFile_ = 0;
};

}  // namespace framework::infobase
