// An object handler is a plug-in that stores and displays one class of pictures in an infobase. Each handler
// is a library that implements `ObjectHandlerBase`, mainly to define how its objects are stored, and returns
// this implementation from `GetObjectHandler`. The library is also built from those files in api/ whose
// functions it needs to export. Functions throw if they fail.
#pragma once

#include "handlers/base/infobase_object_storage.h"
#include "handlers/image_format_plugin_interface.h"
#include "handlers/picture_painting_interface.h"
#include "uikit/base/key.h"

// An object that has been loaded for display. Classes that need more data derive from this type.
struct tagOBJECT {
  virtual ~tagOBJECT() = default;
  virtual void OnLoaded() {}   // called after all members except `view` have been set
  virtual void OnResized() {}  // called after the window has set `displaySize`

  tagCLIENT* client = nullptr;
  handlers::StoredObject stored{};
  handlers::TwipSize naturalSize, displaySize;
  std::unique_ptr<handlers::View> view;  // created when the object is first painted
};

namespace handlers {

class ObjectHandlerBase {
 public:
  // The name of the class, and the type, extensions and description of its own file format. If the class has
  // no file format of its own, all except `name` are empty.
  struct Names {
    const char* name;
    const char* type = "";
    const char* extensions = "";
    const char* typeName = "";
  };

  explicit constexpr ObjectHandlerBase(Names names) : names(names) {}
  const Names names;

  // Converts a file that the user imports to the data and properties of a new object.
  virtual Content ImportFile(tagTAV* infobase, const std::string& path, CObjStatus& status) const = 0;
  // Returns the object's picture as an image file, or at least the first `minBytes` bytes of that file.
  virtual std::string ReadImageFile(const StoredObject& object, size_t minBytes = kAllBytes) const = 0;

  // --- By default, these functions use `ReadImageFile` and the graphics filters ---

  // Writes the object's picture to the file `path`, converted to this image type. If `imageType` is empty,
  // writes the picture without converting it.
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

  // Returns the part of the object that contains the image file. `stream` is the open object. Used by the
  // functions in api/image_data.cpp.
  virtual Extent FindImageFile(const StoredObject&, tagTAVOBJECT* stream) const {
    return GetFullExtent(stream);
  }
  // Writes the object's picture to the file `path`, in a format that all word processors can display. Photos
  // are upright. Pictures that already fulfill these conditions aren't converted.
  void ExportForDocument(const StoredObject& object, const std::string& path) const;

  virtual std::unique_ptr<tagOBJECT> NewObject() const { return std::make_unique<tagOBJECT>(); }
  // Adds to `batch` the settings that register this handler.
  virtual void Register(const uikit::KeyBatch& batch) const;

 protected:
  ~ObjectHandlerBase() = default;

  // Measures the picture in the object's image file. Reads only the beginning of the file if that is enough.
  PICTINFO MeasureImage(const StoredObject& object) const;
};

// Creates objects from the clipboard. Implemented by all handlers whose library is built with
// api/clipboard_pasting.cpp.
class Paster {
 public:
  // Reports whether the clipboard contains a picture in this format. If `format` is 0, any format that this
  // class supports is accepted.
  virtual bool CanPaste(uint32_t format) const = 0;
  virtual Content ReadClipboard(tagTAV* infobase) const = 0;
  // Returns the ID of the message that contains the name pattern for new objects, such as "Bitmap %d".
  virtual uint32_t GetNamePatternId() const = 0;

 protected:
  ~Paster() = default;
};

const ObjectHandlerBase& GetObjectHandler();
const Paster& GetPaster();

std::unique_ptr<tagOBJECT> LoadObject(tagCLIENT* client, const StoredObject& stored);
// Returns the functions of the painting library. The first call loads this library.
const Painting& GetPainting();

}  // namespace handlers
