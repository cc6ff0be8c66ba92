/*
 * Hands out blocks of one file and counts the owners of each. A block without owners goes to a
 * free list and is cleared before it is used again. When a write finds the disk full, the blocks
 * in use move once to a file in the other folder.
 */
#include "platform/storage/scratch.h"

#include <fcntl.h>

#include "platform/base/error.h"
#include "platform/storage/content.h"
#include "platform/storage/storage.h"

namespace vr {

std::shared_ptr<DataFile> Scratch::makeFile() {
  if (inMemory_) return memoryFile();
  try {
    return scratchFile();
  } catch (const COleException&) {
    if (otherFolder_.empty()) throw;
  }
  // The exchange empties otherFolder_, so a second full disk is reported instead of causing
  // another move.
  return FreshFile(std::exchange(otherFolder_, {}), 0600).file;
}

void Scratch::write(uint32_t block, size_t offset, const void* from, size_t size) {
  const uint64_t at = uint64_t(block) * kBlock + offset;
  try {
    return file_->write(at, from, size);
  } catch (const COleException& e) {
    if (e.status != STG_E_MEDIUMFULL || otherFolder_.empty()) throw;
  }
  moveToOtherFolder();
  file_->write(at, from, size);
}

void Scratch::moveToOtherFolder() {
  const std::shared_ptr<DataFile> next = FreshFile(std::exchange(otherFolder_, {}), 0600).file;
  // The full size comes first, so blocks skipped below read as zeros and keep their place: block 3
  // starts at 196608 in both files.
  next->setSize(owners_.size() * uint64_t(kBlock));
  std::string bytes(kBlock, '\0');
  for (uint32_t block = 0; block < owners_.size(); ++block) {
    if (!owners_[block]) continue;
    read(block, 0, bytes.data(), kBlock);
    if (!isZero(bytes.data(), kBlock)) next->write(uint64_t(block) * kBlock, bytes.data(), kBlock);
  }
  // Switched last: read() needs the old file during the copy, and a failure leaves it in use.
  file_ = next;
}

uint32_t Scratch::add() {
  if (!file_) file_ = makeFile();
  if (!free_.empty()) {
    uint32_t block = free_.back();
    // Cleared while still on the free list, so a failure here does not lose the block.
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

// Makes a hole in the file, or writes zeros where the file system knows no holes.
void Scratch::clear(uint32_t block) {
  uint64_t at = uint64_t(block) * kBlock;
  if (!fallocate(file_->descriptor, FALLOC_FL_PUNCH_HOLE | FALLOC_FL_KEEP_SIZE, off_t(at), kBlock)) return;
  static const char zeros[kBlock] = {};
  write(block, 0, zeros, kBlock);
}

}  // namespace vr
