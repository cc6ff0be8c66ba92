// Where the bytes of changed streams lie until a commit: blocks of a file that has no name. Several states of
// a stream (a transaction's and its parent's) may own the same block; it is written only while it has one
// owner.
#pragma once
#include <memory>
#include <vector>

#include "platform/storage/data_file.h"

namespace vr {

class Scratch {
 public:
  static constexpr size_t kBlock = 0x10000;

  explicit Scratch(bool inMemory) : inMemory_(inMemory) {}
  uint32_t add();  // a block of zeros with one owner
  void keep(uint32_t block) { ++owners_[block]; }
  void drop(uint32_t block);
  bool isShared(uint32_t block) const { return owners_[block] > 1; }
  void read(uint32_t block, size_t offset, void* to, size_t size) const {
    file_->read(uint64_t(block) * kBlock + offset, to, size);
  }
  void write(uint32_t block, size_t offset, const void* from, size_t size) {
    file_->write(uint64_t(block) * kBlock + offset, from, size);
  }

 private:
  void clear(uint32_t block);

  bool inMemory_;
  std::shared_ptr<DataFile> file_;  // made with the first block
  std::vector<uint32_t> owners_, free_;
};

}  // namespace vr
