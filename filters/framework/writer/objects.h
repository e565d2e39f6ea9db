// Objects come into the infobase from files: through their handler, or as the file's bytes.
#pragma once

#include <functional>
#include <optional>

#include "filters/framework/infobase/handlers.h"
#include "filters/kit/blocks.h"

namespace framework::infobase {

class Objects {
 public:
  Objects(const Host& host, tagTAV* infobase) : host_(host), infobase_(infobase) {}

  // These give the result of their code. An object that is replaced keeps its ID, and when that fails its
  // content. One that is not replaced serves the new uses of its name too; a warning tells when these meant
  // another file.
  int32_t DefineByHandler(const char* name, const FLTOBJECTDEF& block);
  int32_t DefineOle(const char* name, const FLTOBJECTDEF& block);
  int32_t DefineClassObject(const char* className, const char* name, const FLTOBJECTDEF& block);

  // When all is there that the links of hypergraphics may lead to.
  void ResolveHypergraphicLinks();
  void LogUnsupportedPictures() const;

  // None, and logged, when it is not there.
  std::optional<tagTAVID> Find(const char* className, const char* name);
  // The same for an object in the text, which may have been stored as an embedded one for want of its
  // handler.
  std::optional<tagTAVID> FindPlacedObject(const char* className, const char* name);

 private:
  // Makes a whole object of the given name and gives its ID, or leaves none and gives the code's result.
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
  bool hasFallenBackOnOle_ = false;
  std::vector<tagTAVID> hypergraphics_;
  size_t macintoshPictures_ = 0;
};

}  // namespace framework::infobase
