// The To filter (export filter) that writes infobases. It is also used for imports into an existing infobase.
#pragma once

#include <optional>

#include "filters/framework/writer/writer.h"

namespace framework::infobase {

class InfobaseWriter : public flt::CToFilter {
 public:
  // For conversions: each output is a new infobase, which is saved when the output is closed.
  explicit InfobaseWriter(const flt::FilterStartInfo& start);
  // For imports into an infobase that the caller keeps open and saves. The output is open from the start.
  // `proc` can receive the records instead; see `Writer`.
  InfobaseWriter(const flt::FilterStartInfo& start, tagTAV* infobase, TXRPROC proc, void* context);
  ~InfobaseWriter() override { InfobaseWriter::Close(); }

  int32_t Open(const std::string& path) override;
  int32_t WriteCode(const flt::Code& code) override;
  // Returns the first negative result of the run, or an error if something could not be saved. Another call
  // does nothing.
  int32_t Close() override;

 private:
  Writer::Options ReadOptions() const;

  Host host_;
  tagTAV* ownedInfobase_ = nullptr;
  std::optional<Writer> writer_;
};

}  // namespace framework::infobase
