// Sends the objects in an infobase, such as pictures, to the writer as files. Each object is sent only once:
// either when the text first uses it, or together with all other objects before the text.
#pragma once

#include <optional>
#include <string>

#include "filters/framework/infobase/embedded_object_import_and_export.h"
#include "filters/framework/infobase_reader/infobase_export_state.h"
#include "platform/temp_folder.h"

namespace framework::infobase {

class EmbeddedObjectExporter {
 public:
  explicit EmbeddedObjectExporter(InfobaseExportState& source) : source_(source) {}

  enum class Kind { kNone, kByHandler, kOle, kVersion31, kClassObject };
  struct Exported {
    Kind kind = Kind::kNone;  // determines which code places the object in the text
    // The writer's result, or an error that occurred before the object was sent.
    int32_t result = 0;

    // Reports whether the writer now has an object with this name, so that links can refer to it.
    bool IsAvailable() const { return result == 0 || result == TFERR_NOT_REDEFINED; }
  };
  // These functions send an object to the writer if that hasn't been done yet. `name` is the object's name.
  Exported ExportObject(const tagTAVID& id, const char* name);
  Exported ExportDataObject(const tagTAVID& id, const char* name);

  void ExportTemplates();
  // Sends all objects before the text, except for those whose class was defined by the infobase's author.
  // Such objects are always sent when they are first used. Pictures with links (hypergraphics) are sent by
  // `ExportHypergraphics`, after the popups to which they link. This way, the writer already knows whether a
  // target has got a new name.
  void ExportAllObjects();
  void ExportHypergraphics();
  // Returns true when this function is first called for an object. Used for named popups, which are sent as
  // text.
  bool IsFirstUseOfObject(const tagTAVID& id) { return exported_.insert(id).second; }
  // Forgets which objects have been sent. Call this for each new output file, because a new file doesn't
  // contain any objects yet.
  void Reset();

  // Calls `visit` for each object of a class. Stops as soon as the result of `visit` shows that the writer
  // doesn't accept more objects of this class.
  void ForEachObjectOfClass(const char* className,
                            const std::function<int32_t(const tagTAVID&, const char*)>& visit);
  // Returns the name of the handler, the library that processes this kind of object, or an empty string if
  // the object has none.
  std::string GetHandlerName(const tagTAVID& id) const;

 private:
  class Transfer;

  bool NeedsExport(const tagTAVID& id);
  Kind GetDefaultKind() const {
    return source_.acceptsVersion31Objects ? Kind::kVersion31 : Kind::kByHandler;
  }
  Exported ExportClassObject(const char* className, const tagTAVID& id, const char* name);
  Exported ExportByHandler(const tagTAVID& id, const char* name);
  Exported ExportWithoutHandler(const tagTAVID& id, const char* name, const std::string& handlerName);
  Exported OfferObjectToWriter(const char* name, FLTOBJECTDEF& definition) const;
  int32_t SendDefinition(Kind kind, const char* name, const FLTOBJECTDEF& definition) const;
  void SetObjectSize(const EmbeddedObjectHandler& handler, const tagTAVID& id,
                     FLTOBJECTDEF& definition) const;
  std::optional<std::string> FindLinkedFile(const tagTAVID& id, const std::string& handlerName) const;
  std::optional<std::string> FindOriginalFile(const tagTAVID& id) const;
  std::string FindFileType(const tagTAVID& id) const;
  void ExportLinkedObjects(const EmbeddedObjectHandler& handler, const tagTAVID& id);
  int32_t ExportOleObject(const tagTAVID& id, const char* name);
  int32_t DefineClassObject(const char* className, const tagTAVID& id, const char* name,
                            FLTOBJECTDEF definition);
  int32_t ExportTemplate(const tagTAVID& id, const char* name);
  int32_t SendBytes(TFCODE code, const void* data, const tagTAVID& id, const FLTOBJECTNAME& objectName,
                    FLTOBJECTDEF& definition);
  int32_t WriteBytes(const tagTAVID& id, const std::string& path) const;
  std::string MakeTemporaryPath();

  InfobaseExportState& source_;
  IdSet exported_;
  bool allAreExported_ = false;
  std::vector<std::pair<tagTAVID, std::string>> hypergraphics_;  // not yet sent by `ExportHypergraphics`
  // Objects to which hypergraphics (pictures with links) refer, and which still have to be exported.
  std::vector<tagTAVID> linked_;
  bool isFollowingLinks_ = false;
  platform::TempFolder folder_;
  uint32_t lastTempFile_ = 0;
};

}  // namespace framework::infobase
