// Imports objects, such as pictures, from files into the infobase. If a handler (a library that processes
// this kind of object) is specified, it converts the file. Otherwise, the file's bytes are copied.
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "filters/framework/infobase/embedded_object_import_and_export.h"
#include "filters/kit/blocks.h"

namespace framework::infobase {

class EmbeddedObjectWriter {
 public:
  EmbeddedObjectWriter(const FilterErrorLogger& host, tagTAV* infobase) : host_(host), infobase_(infobase) {}

  // These functions define an object. They return 0 or an error code, which the writer returns to the filter.
  // If an object with this name exists, the definition's mode specifies whether it is replaced.
  //
  // A replaced object keeps its ID, because the text refers to it. If replacing fails, the object keeps its
  // old content.
  //
  // If the existing object isn't replaced, and the new one is different, the result depends on where the new
  // object comes from:
  // - Objects from an infobase (FLTOBJECT_STORED) are stored with a number after their name. Different
  //   infobases often contain different objects with the same name, and each text must keep its own.
  // - In all other cases, text that refers to this name gets the existing object. This is an error if two
  //   sources define different pictures with the same name. Otherwise, a warning is logged.
  int32_t DefineHandlerObject(const char* name, const FLTOBJECTDEF& definition);
  int32_t DefineOleObject(const char* name, const FLTOBJECTDEF& definition);
  int32_t DefineClassObject(const char* className, const char* name, const FLTOBJECTDEF& definition);

  // Specifies the object that links to this name open, if it was stored with a different name.
  void SetRenamedObject(const char* className, const char* name, const tagTAVID& id);
  std::optional<tagTAVID> FindRenamedObject(const char* className, const char* name) const;

  // Finds the objects to which links in hypergraphics (pictures with clickable regions) refer. Must be called
  // at the end, when all these objects exist.
  void ResolveHypergraphicLinks();
  void LogUnsupportedPictures() const;

  // Finds an object by its class and name. If it doesn't exist, logs an error and returns an empty result.
  std::optional<tagTAVID> Find(const char* className, const char* name) const;
  // Finds an object that the text contains. If its handler isn't installed, the object may have been stored
  // as an embedded (OLE) object, so this function also searches these.
  std::optional<tagTAVID> FindPlacedObject(const char* className, const char* name);

 private:
  // Creates an object with this name and stores its ID in `id`. If that fails, deletes the incomplete object
  // and returns an error code. If another user has just added an object with this name, logs nothing and
  // returns TAV_EXISTS or TAV_IN_USE.
  using Make = std::function<int32_t(const char* name, tagTAVID* id)>;
  using Compare = std::function<bool(const tagTAVID& existing)>;
  using Describe = std::function<int32_t(const tagTAVID& id)>;

  std::optional<tagTAVID> LookUpObject(const char* className, const char* name) const;
  std::string FindStoredName(std::string_view linkType, const std::string& name) const;
  std::string FindUnusedName(const char* className) const;
  bool HasSameContent(const tagTAVID& existingId, const char* name, FLTOBJECTDEF definition);
  void LogIgnoredPicture(const char* name, const FLTOBJECTDEF& definition) const;
  int32_t CreateOrReplaceObject(const char* className, const char* name, uint32_t mode,
                                const Compare& hasSameContent, const Make& createObject);
  int32_t DefineWithHandler(const char* name, const FLTOBJECTDEF& definition);
  int32_t Load(const EmbeddedObjectHandler& handler, const char* name, const char* storedName,
               const FLTOBJECTDEF& definition, tagTAVID* id);
  int32_t StoreLargePicture(const char* storedName, const FLTOBJECTDEF& definition, tagTAVID* id);
  int32_t ReloadLinks(const tagTAVID& id, const FLTOBJECTDEF& definition);
  int32_t DefineWithoutHandler(const char* name, const FLTOBJECTDEF& definition);
  int32_t StoreOleObject(const char* name, const FLTOBJECTDEF& definition, uint16_t version,
                         size_t skippedBytes);
  int32_t StoreFileAsObject(const char* className, const char* name, const FLTOBJECTDEF& definition,
                            size_t skippedBytes, const Describe& setProperties);
  int32_t LogHandlerFailure(const EmbeddedObjectHandler& handler, const FLTOBJECTDEF& definition);

  const FilterErrorLogger& host_;
  tagTAV* infobase_;
  bool hasStoredAsOle_ = false;
  std::vector<tagTAVID> hypergraphics_;
  // The files from which this import has read pictures. The keys are the names of the pictures in lowercase.
  // Pictures from infobases aren't included, because their files are temporary.
  std::map<std::string, std::string> pictureFiles_;
  // See `SetRenamedObject`. The keys are the classes and original names of the objects in lowercase.
  std::map<std::pair<std::string, std::string>, tagTAVID> renamed_;
  size_t macintoshPictures_ = 0;
};

}  // namespace framework::infobase
