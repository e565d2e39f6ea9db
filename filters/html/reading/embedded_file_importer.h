// Passes pictures, hypergraphics (pictures with links) and data files to the writer, which gets the name of a
// file for each of them. For the user's own files, this is the file itself. Downloaded and generated files
// are deleted at the end of the run, so the writer can first specify another file to which the data should be
// written. If it doesn't, it gets the name of a temporary file.
#pragma once

#include <functional>
#include <set>
#include <unordered_map>

#include "filters/html/reading/document_downloader.h"
#include "filters/html/reading/picture_size.h"
#include "filters/html/web/content_types.h"

namespace html {

class EmbeddedFileImporter {
 public:
  EmbeddedFileImporter(const flt::CFromFilter& out, DocumentDownloader& retrieval)
      : out_(out), retrieval_(retrieval) {}

  // Returns the addresses of the pictures that could not be retrieved. They are collected for all pages that
  // go to the same output.
  static std::set<std::string>& GetMissingPictures(tagTOOLSESSION* tool);

  // The functions that define objects return the name of the object. They return nullopt if the file can't be
  // retrieved or displayed, or if the writer rejects it.

  // Defines a picture that is displayed on a page. If `areas` is set, the picture becomes a hypergraphic with
  // these AREA tags (see `ImageMapConverter`). Each combination of address and AREA tags is defined only
  // once.
  std::optional<std::string> DefineInlinePicture(const Url& address, const std::optional<std::string>& areas);
  // Returns an empty size if the picture can't be retrieved, or if its size is unknown.
  PictureSize GetPictureSize(const Url& address) { return ToPictureSize(FindPicture(address).size); }
  bool IsPhoto(const Url& address) { return FindPicture(address).IsPhoto(); }
  std::optional<std::string> DefinePicture(const RetrievedItem& item);
  std::optional<std::string> DefineDataObject(const RetrievedItem& item, const std::string& id,
                                              const std::string& contentType);

 private:
  struct KnownPicture {
    bool IsPhoto() const { return item && GetPictureExtension(item->head) == "jpg"; }

    std::optional<RetrievedItem> item;
    PixelSize size;
    std::optional<std::optional<std::string>> plain;
    std::unordered_map<std::string, std::optional<std::string>> mapped;
  };
  // Writes the data to the file that the writer wants, or to a temporary file if `wanted` is empty. Returns
  // the name of the file.
  using WriteData = std::function<std::string(const std::string& wanted)>;

  // Retrieves the picture when it is first needed.
  KnownPicture& FindPicture(const Url& address);
  std::optional<std::string> DefineHyperGraphic(const RetrievedItem& image, const std::string& areas);
  bool DefineFile(TFCODE queryCode, const void* name, FLTOBJECTDEF block, const RetrievedItem& item);
  bool DefineObject(TFCODE queryCode, const void* name, FLTOBJECTDEF block, const WriteData& writeData);
  void Copy(const std::string& sourcePath, const std::string& targetPath) const;

  const flt::CFromFilter& out_;
  DocumentDownloader& retrieval_;
  std::unordered_map<std::string, KnownPicture> knownPictures_;
};

}  // namespace html
