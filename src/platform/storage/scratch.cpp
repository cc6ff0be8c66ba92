#include "platform/storage/scratch.h"

#include <fcntl.h>

namespace vr {

uint32_t Scratch::add() {
  if (!file_) file_ = inMemory_ ? memoryFile() : scratchFile();
  if (!free_.empty()) {
    uint32_t block = free_.back();
    clear(block);
    free_.pop_back();
    owners_[block] = 1;
    return block;
  }
  file_->setSize((owners_.size() + 1) * uint64_t(kBlock));
  owners_.push_back(1);
  free_.reserve(owners_.capacity());  // so that drop() never fails
  return uint32_t(owners_.size() - 1);
}

void Scratch::drop(uint32_t block) {
  if (--owners_[block]) return;
  free_.push_back(block);
  if (free_.size() < owners_.size()) return;
  if (ftruncate(file_->descriptor, 0)) return;  // nothing is in use: the disk gets its space back
  owners_.clear();
  free_.clear();
}

void Scratch::clear(uint32_t block) {
  uint64_t at = uint64_t(block) * kBlock;
  if (!fallocate(file_->descriptor, FALLOC_FL_PUNCH_HOLE | FALLOC_FL_KEEP_SIZE, off_t(at), kBlock)) return;
  static const char zeros[kBlock] = {};
  file_->write(at, zeros, kBlock);
}

}  // namespace vr
