// The infobase writer as a To filter.
#pragma once

#include <optional>

#include "filters/framework/writer/writer.h"

namespace framework::infobase {

class InfobaseWriter : public flt::CToFilter {
 public:
  // For a conversion: each output is a new infobase, which is saved when it is closed.
  explicit InfobaseWriter(const flt::FilterStartInfo& start);
  // For an import, into an infobase that its caller keeps open and saves. It is open from the start. Writer
  // says what becomes of the records.
  InfobaseWriter(const flt::FilterStartInfo& start, tagTAV* infobase, TXRPROC proc, void* context);
  ~InfobaseWriter() override { InfobaseWriter::Close(); }

  int32_t Open(const std::string& path) override;
  int32_t WriteCode(const flt::Code& code) override;
  // The first negative result of the run, or an error when something could not be saved. A second call does
  // nothing.
  int32_t Close() override;

 private:
  Writer::Options ReadOptions() const;

  Host host_;
  tagTAV* ownedInfobase_ = nullptr;
  std::optional<Writer> writer_;
};

}  // namespace framework::infobase
