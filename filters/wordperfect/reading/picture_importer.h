// Sends the pictures of a document to the receiver, which is the filter or framework that gets the document's
// codes.
#pragma once

#include <optional>
#include <string>

#include "filters/wordperfect/reading/imported_document_stream.h"
#include "platform/temp_folder.h"

namespace wp {

// `DefinePicture` and `DefineLinkedPicture` return the name under which the picture can be placed. They
// return std::nullopt if the receiver rejects the picture.
class PictureImporter {
 public:
  PictureImporter(const flt::Messages& messages, ImportedDocumentStream& out)
      : messages_(messages), out_(out) {}

  std::optional<std::string> DefinePicture(std::string_view bytes, FLTOBJECTDEF block = {});
  // Defines a picture that is stored in its own file. `linkedPath` is relative to the document's folder.
  // Returns std::nullopt if the receiver rejects the picture, if the path doesn't lead to a regular file, or
  // if the document may not include this file.
  std::optional<std::string> DefineLinkedPicture(std::string_view linkedPath,
                                                 const std::string& documentPath);

 private:
  std::optional<std::string> SendLinkedPicture(const std::string& path);
  int32_t QueryReceiver(const std::string& name, FLTOBJECTDEF& block);
  int32_t SendPictureInFile(const std::string& name, std::string_view bytes, FLTOBJECTDEF& block);

  flt::Messages messages_;
  ImportedDocumentStream& out_;
  platform::TempFolder folder_;
};

}  // namespace wp
