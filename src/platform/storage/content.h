// The bytes of one stream: those of a file, which never change, and over them what was written since. A copy
// costs little, because both share their blocks until one of them writes.
#pragma once
#include <map>
#include <string>
#include <vector>

#include "platform/storage/scratch.h"

namespace vr {

struct Run {       // bytes that lie together in a file, up to the next run
  uint64_t start;  // in the stream
  uint64_t place;  // in the file
};
using Runs = std::vector<Run>;
Runs::const_iterator runAt(const Runs&, uint64_t position);
bool isZero(const char* bytes, size_t size);
// `start` is where the last run ends. The two become one if they lie together.
void addToRuns(Runs&, uint64_t start, uint64_t place);

class Content {
 public:
  static constexpr uint64_t kLargest = uint64_t(1) << 44;  // as much as the format holds

  explicit Content(std::shared_ptr<Scratch>);
  Content(std::shared_ptr<Scratch>, std::shared_ptr<DataFile>, Runs, uint64_t size);
  Content(const Content&);
  ~Content();
  Content& operator=(const Content&) = delete;

  uint64_t size() const { return size_; }
  void read(uint64_t at, void* to, size_t size) const;  // within size()
  // Writes all or throws; done tells how much was written in either case.
  void write(uint64_t at, const void* from, size_t size, size_t& done);
  void resize(uint64_t);
  void moveTo(std::shared_ptr<DataFile>, Runs);  // the same bytes lie there now

 private:
  static constexpr uint64_t kSmall = 4096;  // up to here, changed bytes stay in memory

  bool fitsMemory(uint64_t size);  // If it fits, the content moves into memory.
  void leaveMemory();
  bool isHole(uint64_t index) const {
    return index * Scratch::kBlock >= fileSize_ && !blocks_.contains(index);
  }
  uint32_t newBlock(const std::string& bytes);
  uint32_t ownBlock(uint64_t index);  // one that may be written
  void readFile(uint64_t at, char* to, size_t size) const;

  std::shared_ptr<Scratch> scratch_;
  uint64_t size_ = 0;
  bool inMemory_ = false;
  std::string memory_;                   // all bytes, while inMemory_
  std::map<uint64_t, uint32_t> blocks_;  // what was written; index in the stream: block of the scratch file
  std::shared_ptr<DataFile> file_;       // the rest, up to fileSize_; zeros follow
  Runs runs_;
  uint64_t fileSize_ = 0;
};

}  // namespace vr
