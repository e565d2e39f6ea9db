// Passes pictures and embedded objects to the receiver, which is the next filter. Each of them is written to
// a temporary file, or to a file that the receiver specifies. If this fails, the error is logged, and
// TFERR_FILE is thrown.
#pragma once

#include <set>

#include "filters/kit/filter.h"
#include "filters/rtf/reading/picture.h"
#include "platform/ole/ole1_object_conversion.h"
#include "platform/temp_folder.h"

namespace rtf::reading {

// The data of an embedded object, which is collected while its group is read.
struct EmbeddedObject {
  // Ignores damaged data.
  void SetObjectData(std::string ole1Data);
  bool HasData() const { return storage || !link.empty(); }
  // Reports whether the object could store a picture, but has none yet.
  bool NeedsPicture() const { return storage && !hasPicture; }
  void SetPicture(const Picture& metafile);

  FLTOBJECTDEF block;
  // The receiver's answer when it was asked whether it accepts the object.
  int32_t result = TFERR_NOT_HANDLED;
  bool isEmbedded = false;
  int32_t width = 0, height = 0;

  std::optional<ole::StorageTree> storage;
  std::string link;  // the data of a linked object in OLE 1 format; such objects have no storage
  bool hasPicture = false;
};

// Defines pictures and objects. Each is sent only once, even if the document contains several copies. The
// returned items have no text attributes yet. If the receiver rejects an object, the functions return
// nullopt.
class EmbeddedObjectImporter {
 public:
  explicit EmbeddedObjectImporter(const flt::CFromFilter& out) : out_(out) {}

  std::optional<Item> DefinePicture(const Picture& picture);
  // Asks the receiver whether it accepts embedded objects. This happens before their data is read, because it
  // may be large.
  void QueryReceiver(EmbeddedObject& object);
  std::optional<Item> DefineEmbeddedObject(EmbeddedObject& object);

 private:
  bool SendObjectFile(TFCODE code, std::string_view bytes, FLTOBJECTDEF& block, Item& item);
  std::string MakeFilePath();

  const flt::CFromFilter& out_;
  std::set<std::string> sentNames_;
  platform::TempFolder folder_;
  size_t fileCount_ = 0;
};

}  // namespace rtf::reading
