// Hands pictures and embedded objects to the receiver, each in a file: its own, or one that the receiver
// names. A file that can't be written is logged and throws TFERR_FILE.
#pragma once

#include "filters/kit/filter.h"
#include "filters/rtf/reading/picture.h"
#include "platform/ole/object.h"
#include "platform/temp_folder.h"

namespace rtf::reading {

// An embedded object while its group is read.
struct EmbeddedObject {
  // Damaged data leaves it without any.
  void SetData(std::string ole1);
  bool HasData() const { return storage || !link.empty(); }
  // Whether a picture that is offered would be kept.
  bool NeedsPicture() const { return storage && !hasPicture; }
  void SetPicture(const Picture& metafile);

  FLTOBJECTDEF block;
  int32_t result = TFERR_NOT_HANDLED;  // to the question for it
  bool isEmbedded = false;
  int32_t width = 0, height = 0;

  std::optional<ole::Tree> storage;
  std::string link;  // the OLE 1 stream of one that has no storage
  bool hasPicture = false;
};

// The items that place them have no look yet. There is none for what the receiver refuses.
class Objects {
 public:
  explicit Objects(const flt::CFromFilter& out) : out_(out) {}

  std::optional<Item> DefinePicture(const Picture& picture);
  // Asks whether the receiver takes embedded objects, before their data is read, which may be large.
  void QueryReceiver(EmbeddedObject& object);
  std::optional<Item> DefineEmbedded(EmbeddedObject& object);

 private:
  bool SendFile(TFCODE code, std::string_view bytes, FLTOBJECTDEF& block, Item& item);
  std::string MakeFilePath();

  const flt::CFromFilter& out_;
  platform::TempFolder folder_;
  size_t fileCount_ = 0;
};

}  // namespace rtf::reading
