// Pictures and embedded objects. Each of them is read and offered to the writer. If the writer accepts it,
// the writer gets a file with the data, and then a code that places the picture or object in the text. The
// data is sent only once, even if the text contains the object repeatedly. Objects that can't be read are
// logged and left out. Objects are never executed.
//
//   picture header     size of header and data (32 bits), size of the header (16 bits), kind at 6,
//                      extent at 8, goal size at 28, scale at 32, borders at 46;
//                      for a device-dependent bitmap also its size at 16, bytes per row at 20, depth at 23
//   object's "\3PIC"   goal size at 20, scale at 44, borders at 68
#pragma once

#include "filters/word/model/document.h"
#include "platform/temp_folder.h"

namespace word {

class EmbeddedObjectImporter {
 public:
  explicit EmbeddedObjectImporter(const Document& document) : document_(document), out_(document.out) {}

  struct Picture {
    const char* source = nullptr;  // the picture's data in the document; null if it is part of an object
    PictureFile file;              // empty if the picture has already been sent from the same source
  };
  // Returns std::nullopt if the picture can't be read. Also logs a message, unless the picture is only a link
  // to a file, or a placeholder for an anchored drawing.
  std::optional<Picture> ReadPicture(const StoredPicture& stored) const;
  // Places a picture in the text. `pictureOffset` is the offset of its data in the picture stream. If the
  // picture consists of decorative text (WordArt), returns this text instead.
  std::u16string PlacePicture(uint32_t pictureOffset);
  // Places a picture that is anchored in the text. Width and height are in twips.
  void PlaceAnchoredPicture(const Picture& picture, int32_t width, int32_t height);
  // Places an embedded object from the document's object pool. If `asObject` is false or the object can't be
  // sent, places only a picture of it. If the character that represents the object in the text has its own
  // picture, `pictureOffset` is the offset of this picture in the picture stream.
  void PlaceEmbeddedObject(uint32_t objectNumber, std::optional<uint32_t> pictureOffset, bool asObject);
  // Places the picture file that a field refers to. Returns false if the picture isn't placed.
  bool PlaceLinkedPicture(const std::string& name,
                          const tagTAVXPICTURE& placement = flt::NewRecord<tagTAVXPICTURE>());
  // Returns how many pictures and objects have been placed so far.
  size_t GetPlacedCount() const { return placedCount_; }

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

  void ReadBorders(LittleEndianReader& in, tagTAVXPICTURE* placement) const;
  std::optional<Header> ReadPictureHeader(uint32_t pictureOffset) const;
  Header ReadObjectHeader(std::string_view stream) const;
  std::optional<ole::StorageTree> LoadObject(uint32_t objectNumber) const;
  bool SendObject(const ole::StorageTree& object, const Header& header);
  void SendPicture(const Picture& picture, const tagTAVXPICTURE& placement);
  // Defines an object, unless the writer already has it, and places it. If `bytes` is null, the object is the
  // file that `block` names. Returns the name of the object, or std::nullopt if the writer rejects it.
  std::optional<std::string> DefineAndPlace(const Codes& codes, const FLTOBJECTDEF& block,
                                            const std::string* bytes, const tagTAVXPICTURE& placement);
  // Returns false if the writer rejects the object.
  bool Define(const Codes& codes, const std::string& name, FLTOBJECTDEF block, const std::string* bytes);
  void Place(const Codes& codes, const std::string& name, const tagTAVXPICTURE& placement);

  const Document& document_;
  ImportedDocumentStream& out_;
  platform::TempFolder folder_;
  size_t placedCount_ = 0;
  std::set<std::string> definedNames_;
  std::map<const char*, std::string> sentPictures_;  // names of sent pictures, by `Picture::source`
};

}  // namespace word
