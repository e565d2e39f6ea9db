// Imports objects, such as pictures, from files into the infobase. An object handler can convert the file;
// otherwise, its bytes are copied.
#pragma once

#include <functional>
#include <optional>

#include "filters/framework/infobase/handlers.h"
#include "filters/kit/blocks.h"

namespace framework::infobase {

class Objects {
 public:
  Objects(const Host& host, tagTAV* infobase) : host_(host), infobase_(infobase) {}

  // These functions return the result for their code. If an object is replaced, it keeps its ID, and if that
  // fails, also its content. If an existing object isn't replaced, its name continues to refer to the old
  // content. A warning is logged if the new definition has a different file.
  int32_t DefineByHandler(const char* name, const FLTOBJECTDEF& block);
  int32_t DefineOle(const char* name, const FLTOBJECTDEF& block);
  int32_t DefineClassObject(const char* className, const char* name, const FLTOBJECTDEF& block);

  // Finds the targets of links in hypergraphics, which are pictures with clickable regions. Must be called
  // when all possible targets exist.
  void ResolveHypergraphicLinks();
  void LogUnsupportedPictures() const;

  // If the object doesn't exist, logs an error and returns an empty result.
  std::optional<tagTAVID> Find(const char* className, const char* name);
  // Does the same for an object in the text. If the object's handler wasn't installed, the object may have
  // been stored as an embedded one.
  std::optional<tagTAVID> FindPlacedObject(const char* className, const char* name);

 private:
  // Creates a complete object with this name and sets the ID. If that fails, returns the result for the code
  // and leaves no incomplete object.
  using Make = std::function<int32_t(const char* name, tagTAVID* id)>;
  using Describe = std::function<int32_t(const tagTAVID& id)>;

  std::optional<tagTAVID> LookUpObject(const char* className, const char* name) const;
  std::string FindUnusedName(const char* className) const;
  bool HasSameContent(const tagTAVID& existingId, const char* name, FLTOBJECTDEF block);
  int32_t MakeOrReplace(const char* className, const char* name, const Make& make);
  int32_t LoadByHandler(const char* name, const FLTOBJECTDEF& block);
  int32_t Load(const Handler& handler, const char* name, const char* storedName, const FLTOBJECTDEF& block,
               tagTAVID* id);
  int32_t ReloadLinks(const tagTAVID& id, const FLTOBJECTDEF& block);
  int32_t DefineWithoutHandler(const char* name, const FLTOBJECTDEF& block);
  int32_t StoreOle(const char* name, const FLTOBJECTDEF& block, uint16_t version, size_t skippedBytes);
  int32_t StoreFile(const char* className, const char* name, const FLTOBJECTDEF& block, size_t skippedBytes,
                    const Describe& describe);
  int32_t LogHandlerFailure(const Handler& handler, const FLTOBJECTDEF& block);

  const Host& host_;
  tagTAV* infobase_;
  bool hasStoredAsOle_ = false;
  std::vector<tagTAVID> hypergraphics_;
  size_t macintoshPictures_ = 0;
};

}  // namespace framework::infobase
