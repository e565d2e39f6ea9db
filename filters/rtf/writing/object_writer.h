// Pictures and embedded objects. Each object is defined only once, but written completely at each position
// where it appears.
#pragma once

#include <map>
#include <optional>

#include "filters/rtf/writing/paragraph_writer.h"

namespace rtf {

class ObjectWriter {
 public:
  enum class Kind { kPicture, kEmbedded };

  ObjectWriter(Kind kind, Document& document, const flt::Messages& messages)
      : kind_(kind), document_(document), messages_(messages), store_(document.scratch) {}

  // Sets the format in which the sender of an object should write it. If the sender doesn't have a file yet,
  // also sets the path where it should write one. `block` may be null.
  void ProvideFilePath(std::string_view name, FLTOBJECTDEF* block);
  // Reads the object's file immediately, because it may be deleted afterwards.
  void DefineObject(std::string_view name, const FLTOBJECTDEF& block);
  // Returns TFERR_NOT_MADE if the object can't be written, and logs this once per object. `placement` may be
  // null.
  int32_t PlaceObject(std::string_view name, const tagTAVXPICTURE* placement, ParagraphWriter& story);

 private:
  enum class Format { kWmf, kEmf, kPng, kJpeg, kBitmap };
  struct Picture {
    Format format;
    Range bytes;
    int64_t width, height;  // in twips; 0 if unknown
  };
  struct Object {
    std::string path;  // the temporary file that was offered to the sender
    bool isLinked = false, isReported = false;
    std::optional<Picture> picture;
    std::optional<Range> stream;  // in the format of OLE 1
  };

  std::optional<Picture> StorePictureBytes(std::string_view bytes, int64_t width, int64_t height);
  void StoreEmbeddedObject(std::string bytes, uint16_t version, Object& object);
  void WritePicture(RtfTextBuffer& out, const Picture& picture, const tagTAVXPICTURE& placement,
                    common::PictureSize space);
  void WriteBytes(RtfTextBuffer& out, Range bytes);

  Kind kind_;
  Document& document_;
  flt::Messages messages_;
  CBufferedTempStream store_;
  std::map<std::string, Object> objects_;
};

}  // namespace rtf
