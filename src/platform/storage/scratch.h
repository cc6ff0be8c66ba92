// Where the bytes of changed streams lie until a commit: blocks of a file that has no name. Several states of
// a stream (a transaction's and its parent's) may own the same block; it is written only while it has one
// owner. Once the disk for scratch files is full, the file moves to the disk to which the commit will write.
#pragma once
#include <memory>
#include <vector>

#include "platform/storage/data_file.h"

namespace vr {

class Scratch {
 public:
  static constexpr size_t kBlock = 0x10000;

  explicit Scratch(bool inMemory) : inMemory_(inMemory) {}
  void setOtherFolder(std::string folder) { otherFolder_ = std::move(folder); }
  uint32_t add();  // a block of zeros with one owner
  void keep(uint32_t block) { ++owners_[block]; }
  void drop(uint32_t block);
  bool isShared(uint32_t block) const { return owners_[block] > 1; }
  void read(uint32_t block, size_t offset, void* to, size_t size) const {
    file_->read(uint64_t(block) * kBlock + offset, to, size);
  }
  void write(uint32_t block, size_t offset, const void* from, size_t size);

 private:
  std::shared_ptr<DataFile> makeFile();
  void moveToOtherFolder();
  void clear(uint32_t block);

  bool inMemory_;
  std::shared_ptr<DataFile> file_;  // made with the first block
  std::string otherFolder_;         // empty: none, or the file lies there
  std::vector<uint32_t> owners_, free_;
};

}  // namespace vr
