// Pictures and embedded objects. Each is asked for, defined once, and written whole wherever it is placed.
#pragma once

#include <map>
#include <optional>

#include "filters/rtf/writing/story.h"

namespace rtf {

class Objects {
 public:
  enum class Kind { kPicture, kEmbedded };

  Objects(Kind kind, Document& document, const flt::Messages& messages)
      : kind_(kind), document_(document), messages_(messages), store_(document.scratch) {}

  // Tells a sender without a file where to put one, and in which format. The block may be null.
  void ProvideFilePath(std::string_view name, FLTOBJECTDEF* block);
  // The file is read at once, since it may not last.
  void DefineObject(std::string_view name, const FLTOBJECTDEF& block);
  // TFERR_NOT_MADE, with one message for each object, when it is left out. The placement may be null.
  int32_t PlaceObject(std::string_view name, const tagTAVXPICTURE* placement, Story& story);

 private:
  enum class Format { kWmf, kEmf, kPng, kJpeg, kBitmap };
  struct Picture {
    Format format;
    Range bytes;
    int64_t width, height;  // twips; 0 when unknown
  };
  struct Object {
    std::string path;  // that the sender was given
    bool isLinked = false, isReported = false;
    std::optional<Picture> picture;
    std::optional<Range> stream;  // OLE 1
  };

  std::optional<Picture> StorePicture(std::string_view bytes, int64_t width, int64_t height);
  void StoreEmbedded(std::string bytes, uint16_t version, Object& object);
  void WritePicture(Section& out, const Picture& picture, const tagTAVXPICTURE& placement);
  void WriteBytes(Section& out, Range bytes);

  Kind kind_;
  Document& document_;
  flt::Messages messages_;
  CBufferedTempStream store_;
  std::map<std::string, Object> objects_;
};

}  // namespace rtf
