// Hands pictures, hypergraphics and data files to the writer.
//
// A file of the user's is named as it is. What has been downloaded or made goes with the run, so the writer
// is asked without a file: when it names one the data goes there, else it is given ours.
#pragma once

#include <functional>
#include <set>
#include <unordered_map>

#include "filters/html/reading/retrieval.h"
#include "filters/html/text/text_flow.h"

namespace html {

class Objects {
 public:
  Objects(const flt::CFromFilter& out, Retrieval& retrieval) : out_(out), retrieval_(retrieval) {}

  // The addresses of pictures that could not be had, for all pages of an output.
  static std::set<std::string>& GetMissing(tagTOOLSESSION* tool);

  // Each gives the object's name, or none when it can't be had or shown, or the writer does not take it.

  // Once a run for each address and map. `areas` are the lines of a hypergraphic's text form.
  std::optional<std::string> DefineInline(const Url& address, const std::optional<std::string>& areas);
  // Of a picture that has been defined.
  PictureSize GetPictureSize(const Url& address) const;
  std::optional<std::string> DefinePicture(const RetrievedItem& item);
  std::optional<std::string> DefineData(const RetrievedItem& item, const std::string& id,
                                        const std::string& contentType);

 private:
  struct KnownPicture {
    std::optional<RetrievedItem> item;
    std::optional<std::optional<std::string>> plain;
    std::unordered_map<std::string, std::optional<std::string>> mapped;
  };
  // Puts the data into the writer's file, or with none into one of ours, and gives the file.
  using WriteData = std::function<std::string(const std::string& wanted)>;

  std::optional<std::string> DefineHyperGraphic(const RetrievedItem& image, const std::string& areas);
  bool DefineFile(TFCODE question, const void* name, FLTOBJECTDEF block, const RetrievedItem& item);
  bool DefineObject(TFCODE question, const void* name, FLTOBJECTDEF block, const WriteData& writeData);
  void Copy(const std::string& from, const std::string& to) const;

  const flt::CFromFilter& out_;
  Retrieval& retrieval_;
  std::unordered_map<std::string, KnownPicture> knownPictures_;
};

}  // namespace html
