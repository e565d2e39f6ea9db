// A simple implementation of `TransactionCallbacks` for tests. It stores named values in a single page.
#pragma once

#include <map>
#include <string>

#include "engine/storage/infobase_file/transaction.h"
#include "engine/storage/infobase_file/transaction_callbacks.h"

namespace storage {

// The values exist only in a page of the transaction, which therefore commits or undoes them
// together with its other pages. Nothing is cached here, so `Commit`, `Rollback` and `FlushCache`
// have nothing to do.
class TestValues : public TransactionCallbacks {
 public:
  explicit TestValues(CTransaction& transaction) : transaction_(transaction) {}
  // Affects transactions that call `CreateServices` afterwards. The factory is global, so a test
  // must reset it to null when it ends.
  static void Install() {
    SetTransactionCallbacksFactory([](CTransaction& transaction) -> std::unique_ptr<TransactionCallbacks> {
      return std::make_unique<TestValues>(transaction);
    });
  }

  void Commit() override {}
  void Rollback() override {}
  void FlushCache() override {}
  void CommitToMaster(engine::CInfobase*, common::CompletionProc, void*) override {}

  void SaveValue(std::string_view name, common::Bytes value) override {
    Values values = Load();
    values[std::string(name)].assign(value.begin(), value.end());
    uint32_t address = transaction_.GetAddress(kAddress);
    // Address 0 means that no value was saved yet. The first save creates the page and registers
    // it, so that `Load` can find it.
    PageHandle page = address ? transaction_.GetPage(address, Intent::kWrite) : transaction_.NewPage();
    if (!address) transaction_.SetAddress(kAddress, page.PageNumber());
    common::StoreLittleEndian<uint16_t>(page.WritableBytes(), 2);
    uint8_t* at = page.WritableBytes() + 8;
    // From byte 8 on, each entry has a length byte, the name, a 16-bit size and the value. "ab"
    // with 3 bytes takes 1 + 2 + 2 + 3 = 8 bytes. A zero ends the list and hides what remains of a
    // longer, older one. Names must therefore have 1 to 255 bytes.
    for (const auto& [key, bytes] : values) {
      *at++ = static_cast<uint8_t>(key.size());
      at = std::copy(key.begin(), key.end(), at);
      common::StoreLittleEndian(at, static_cast<uint16_t>(bytes.size()));
      at = std::copy(bytes.begin(), bytes.end(), at + 2);
    }
    *at = 0;
  }
  std::optional<std::vector<uint8_t>> ReadValue(std::string_view name) override {
    const Values values = Load();
    auto found = values.find(std::string(name));
    return found == values.end() ? std::nullopt : std::optional(found->second);
  }

 private:
  static constexpr YELLOW_NAME kAddress = 99;
  using Values = std::map<std::string, std::vector<uint8_t>>;

  Values Load() {
    Values values;
    const uint32_t address = transaction_.GetAddress(kAddress);
    if (address == 0) return values;
    const PageHandle page = transaction_.GetPage(address, Intent::kRead);
    common::ByteReader in({page.Bytes() + 8, 4088});
    while (const uint8_t length = in.ReadU8()) {
      const common::Bytes name = in.ReadBytes(length);
      const common::Bytes value = in.ReadBytes(in.ReadU16());
      values[std::string(name.begin(), name.end())].assign(value.begin(), value.end());
    }
    return values;
  }

  CTransaction& transaction_;
};

}  // namespace storage
