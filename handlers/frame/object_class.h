// What tells one handler from another: how the bytes of its objects are laid out. Each handler's library
// defines `TheClass`, and takes its exported functions from exports/. What fails throws.
#pragma once

#include "handlers/frame/storage.h"
#include "handlers/graphics_filter.h"
#include "handlers/painting.h"
#include "uikit/base/key.h"

// A loaded object. A class that keeps more derives from it.
struct tagOBJECT {
  virtual ~tagOBJECT() = default;
  virtual void OnLoaded() {}  // its members are set
  virtual void OnSized() {}   // its window has given it a display size

  tagCLIENT* client = nullptr;
  handlers::StoredObject stored{};
  handlers::TwipSize naturalSize, displaySize;
  std::unique_ptr<handlers::View> view;  // from the first paint on
};

namespace handlers {

class ObjectClass {
 public:
  // Of the files that are its own; a class without any has an empty type.
  struct Names {
    const char* name;
    const char* type = "";
    const char* extensions = "";
    const char* typeName = "";
  };

  explicit constexpr ObjectClass(Names names) : names(names) {}
  const Names names;

  // What to store of a file.
  virtual Content Import(tagTAV* infobase, const std::string& path, CObjStatus& status) const = 0;
  // The object's picture as an image file, or at least that many bytes of it.
  virtual std::string ReadImageFile(const StoredObject& object, size_t minBytes = kAllBytes) const = 0;

  // --- These go by `ImageFile` and the graphics filters, unless a class knows better. ---

  // Without a type, the image file as it is.
  virtual void Export(const StoredObject& object, std::string_view type, const std::string& path,
                      CObjStatus& status) const;
  // From the head of the data. A picture that cannot be read has kUnknownSize.
  virtual TwipSize Measure(const StoredObject& object) const;
  // A photograph may come with as few pixels as are `enough`, unless that is empty.
  virtual Image Decode(const StoredObject& object, ZSIZE minSize) const;
  // As a metafile of the display size.
  virtual void Copy(const tagOBJECT& object) const;

  // Where the image file lies in the open object, for the group "image_data".
  virtual Extent FindImageFile(const StoredObject&, tagTAVOBJECT* stream) const {
    return GetFullExtent(stream);
  }
  virtual std::unique_ptr<tagOBJECT> NewObject() const { return std::make_unique<tagOBJECT>(); }
  // Adds its settings to the batch.
  virtual void Register(const uikit::KeyBatch& batch) const;

 protected:
  ~ObjectClass() = default;

  // From the head of the image file.
  PICTINFO MeasureImage(const StoredObject& object) const;
};

// For the classes that export the group "pasting".
class Paster {
 public:
  // Format 0 is any that it takes.
  virtual bool CanPaste(uint32_t format) const = 0;
  virtual Content Paste(tagTAV* infobase) const = 0;
  // Of the text from which new objects get their names, with a number.
  virtual uint32_t GetNamePatternId() const = 0;

 protected:
  ~Paster() = default;
};

const ObjectClass& GetObjectClass();
const Paster& GetPaster();

std::unique_ptr<tagOBJECT> LoadObject(tagCLIENT* client, const StoredObject& stored);
// Loads the painting library.
const Painting& GetPainting();

}  // namespace handlers
