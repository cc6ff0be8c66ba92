// What was made of the records that were read last. The objects of a report are mostly formatted alike: what
// some records say then serves wherever equal ones follow, and is kept only once.
#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <typeinfo>
#include <vector>

namespace vr {

class QMDocBase;

class RecentRecords {
 public:
  // What the result rests on besides the stored bytes.
  struct Reading {
    const std::type_info* type;  // what is made of them
    const QMDocBase* document;   // the stream's
    uint8_t mask;                // the stream's
    uint32_t variant;            // as the reader sees fit
    bool operator==(const Reading&) const = default;
  };
  struct Entry {
    Reading reading;
    std::string bytes;
    std::shared_ptr<const void> made;
  };
  // The entry whose records come next in `stored`. Null if there were no such records lately.
  const Entry* Find(const Reading&, std::string_view stored);
  void Add(const Reading&, std::string_view records, std::shared_ptr<const void> made);

 private:
  static constexpr size_t kMost = 64, kLongest = 4096;
  std::vector<Entry> entries_;  // in a circle, the oldest at next_
  size_t next_ = 0;
  // Objects store their formats in one order, so this is mostly the one that is sought.
  size_t expected_ = 0;
};

}  // namespace vr
