// Pictures and embedded objects. Each is read first, and then offered, defined from a file and placed; one
// that can't be read is logged and left out. No object is ever run.
//
//   a picture's header   size of all (32 bits), size of the header (16), kind at 6, extent at 8, goal size at
//                        28, scale at 32, borders at 46;
//                        a device's bitmap has its size at 16, the length of its rows at 20 and its depth at
//                        23
//   an object's "\3PIC"  goal size at 20, scale at 44, borders at 68
#pragma once

#include "filters/word/model/document.h"
#include "platform/temp_folder.h"

namespace word {

class Objects {
 public:
  explicit Objects(const Document& document) : document_(document), out_(document.out) {}

  // Gives the words of one that is drawn text, and places any other.
  std::u16string PlacePicture(uint32_t location);
  // A picture that is anchored in the text. Lengths are twips.
  void PlaceAnchoredPicture(const PictureFile& picture, int32_t width, int32_t height);
  // An object of the pool, as what it is or else as a picture. Its character may have one at `location`.
  void PlaceEmbeddedObject(uint32_t number, std::optional<uint32_t> location, bool asObject);
  // A file that a field names. False when it is not placed.
  bool PlaceLinkedPicture(const std::string& name,
                          const tagTAVXPICTURE& placement = flt::NewRecord<tagTAVXPICTURE>());

 private:
  struct Codes {
    TFCODE query, define, place;
    const char* namePrefix;
  };
  struct Header {
    StoredPicture picture;
    int32_t goalWidth = 0, goalHeight = 0;
    tagTAVXPICTURE placement = flt::NewRecord<tagTAVXPICTURE>();
  };
  static constexpr Codes kPictureCodes{TF_OK_BRIXA_OBJECT, TF_DEFINE_BRIXA_OBJECT, TF_BRIXA_OBJECT, "_"};
  static constexpr Codes kObjectCodes{TF_OK_OLE_OBJECT, TF_DEFINE_OLE_OBJECT, TF_OLE_OBJECT, "_OLE"};

  void ReadBorders(Cursor& in, tagTAVXPICTURE* placement) const;
  std::optional<Header> ReadPictureHeader(uint32_t location) const;
  Header ReadObjectHeader(std::string_view stream) const;
  std::optional<ole::Tree> LoadObject(uint32_t number) const;
  bool SendObject(const ole::Tree& object, const Header& header);
  void SendPicture(const PictureFile& picture, const Header& header);
  // Without bytes the block's own file is the object's. False when the writer declines.
  bool DefineAndPlace(const Codes& codes, FLTOBJECTDEF block, const std::string* bytes,
                      const tagTAVXPICTURE& placement);

  const Document& document_;
  Output& out_;
  platform::TempFolder folder_;
};

}  // namespace word
