// The differences between the object handlers, mainly how the bytes of their objects are laid out. The
// library of each handler defines `GetObjectClass` and includes the exported functions that it needs from
// exports/. Functions throw if they fail.
#pragma once

#include "handlers/frame/storage.h"
#include "handlers/graphics_filter.h"
#include "handlers/painting.h"
#include "uikit/base/key.h"

// An object that has been loaded for display. Classes that need more data derive from this type.
struct tagOBJECT {
  virtual ~tagOBJECT() = default;
  virtual void OnLoaded() {}  // called when the members have been set
  virtual void OnSized() {}   // called when the window has set `displaySize`

  tagCLIENT* client = nullptr;
  handlers::StoredObject stored{};
  handlers::TwipSize naturalSize, displaySize;
  std::unique_ptr<handlers::View> view;  // created when the object is first painted
};

namespace handlers {

class ObjectClass {
 public:
  // The name of the class, and the type, extensions and description of its own file format. If the class has
  // no such format, all except the first are empty.
  struct Names {
    const char* name;
    const char* type = "";
    const char* extensions = "";
    const char* typeName = "";
  };

  explicit constexpr ObjectClass(Names names) : names(names) {}
  const Names names;

  // Returns the data to store for this file.
  virtual Content ImportFile(tagTAV* infobase, const std::string& path, CObjStatus& status) const = 0;
  // Returns the object's picture as an image file, or at least the first `minBytes` bytes of that file.
  virtual std::string ReadImageFile(const StoredObject& object, size_t minBytes = kAllBytes) const = 0;

  // --- By default, these functions use `ReadImageFile` and the graphics filters ---

  // Writes the object's picture to a file of this type. If `imageType` is empty, the image file is not
  // converted.
  virtual void ExportFile(const StoredObject& object, std::string_view imageType, const std::string& path,
                          CObjStatus& status) const;
  // Returns the natural size of the picture, or kUnknownSize if the picture can't be read. Reads only the
  // beginning of the data if that is enough.
  virtual TwipSize MeasureObject(const StoredObject& object) const;
  // Returns the decoded picture. If `minSize` is not empty, the result may be smaller than the original, but
  // not smaller than `minSize`. This makes decoding photos faster.
  virtual Image DecodeImage(const StoredObject& object, ZSIZE minSize) const;
  // Copies the object to the clipboard as a metafile with the object's display size.
  virtual void CopyToClipboard(const tagOBJECT& object) const;

  // Returns the position of the image file within the open object. Used by the functions in
  // exports/image_data.cpp.
  virtual Extent FindImageFile(const StoredObject&, tagTAVOBJECT* stream) const {
    return GetFullExtent(stream);
  }
  virtual std::unique_ptr<tagOBJECT> NewObject() const { return std::make_unique<tagOBJECT>(); }
  // Adds the settings that register this handler to the batch.
  virtual void Register(const uikit::KeyBatch& batch) const;

 protected:
  ~ObjectClass() = default;

  // Returns the natural size of the image file. Reads only the beginning of the file if that is enough.
  PICTINFO MeasureImage(const StoredObject& object) const;
};

// Implemented by classes whose library includes exports/pasting.cpp.
class Paster {
 public:
  // If `format` is 0, reports whether the clipboard contains any format that this class supports.
  virtual bool CanPaste(uint32_t format) const = 0;
  virtual Content ReadClipboard(tagTAV* infobase) const = 0;
  // Returns the number of the message that contains the names of new objects, such as "Bitmap %d".
  virtual uint32_t GetNamePatternId() const = 0;

 protected:
  ~Paster() = default;
};

const ObjectClass& GetObjectClass();
const Paster& GetPaster();

std::unique_ptr<tagOBJECT> LoadObject(tagCLIENT* client, const StoredObject& stored);
// Returns the functions of the painting library, which is loaded when this is first called.
const Painting& GetPainting();

}  // namespace handlers
