/*
 * Keeps a stream's bytes in one of two states: whole in a string while small, or as scratch blocks
 * laid over the runs of a file, with zeros where neither has bytes. read() goes from source to
 * source; write() and resize() first settle which state holds, and change a block after ownBlock()
 * has made sure that no copy shares it. An entry in blocks_ stands for one claim on a scratch
 * block, taken by newBlock() or keep() and given back by drop(), so whatever changes the map must
 * keep both in step.
 */
#include "platform/storage/content.h"

#include "platform/storage/storage.h"

namespace vr {

// Runs are in order, and the first begins at 0.
Runs::const_iterator runAt(const Runs& runs, uint64_t position) {
  // Finds the first run that begins after the position and steps back one. With starts 0, 512 and
  // 2048, position 600 stops at 2048 and yields 512. The list must not be empty.
  auto next = [](uint64_t p, const Run& run) {
    return p < run.start;
  };
  return std::upper_bound(runs.begin(), runs.end(), position, next) - 1;
}

bool isZero(const char* bytes, size_t size) {
  // Comparing the bytes with themselves shifted by one shows that each equals the next, so a first
  // zero makes all of them zero.
  return !size || (!bytes[0] && !memcmp(bytes, bytes + 1, size - 1));
}

void addToRuns(Runs& runs, uint64_t start, uint64_t place) {
  // After {0, 1000}, start 512 at place 1512 just continues the run, while place 4000 begins a new
  // one.
  if (runs.empty() || runs.back().place + (start - runs.back().start) != place)
    runs.push_back({start, place});
}

Content::Content(std::shared_ptr<Scratch> scratch) : scratch_(std::move(scratch)), inMemory_(true) {}

Content::Content(std::shared_ptr<Scratch> scratch, std::shared_ptr<DataFile> file, Runs runs, uint64_t size)
    : scratch_(std::move(scratch)),
      size_(size),
      file_(std::move(file)),
      runs_(std::move(runs)),
      fileSize_(size) {}

Content::Content(const Content& o)
    : scratch_(o.scratch_),
      size_(o.size_),
      inMemory_(o.inMemory_),
      memory_(o.memory_),
      blocks_(o.blocks_),
      file_(o.file_),
      runs_(o.runs_),
      fileSize_(o.fileSize_) {
  // The copied map names the same blocks, and the destructor will drop them once per copy.
  for (auto& [index, block] : blocks_) scratch_->keep(block);
}

Content::~Content() {
  for (auto& [index, block] : blocks_) scratch_->drop(block);
}

void Content::read(uint64_t at, void* to, size_t size) const {
  char* next = static_cast<char*>(to);
  if (inMemory_) {
    memcpy(next, memory_.data() + at, size);
    return;
  }
  while (size) {
    uint64_t index = at / Scratch::kBlock;
    auto block = blocks_.lower_bound(index);
    bool written = block != blocks_.end() && block->first == index;
    // A part ends where its source changes. With blocks 0 and 3 written, a read that begins in
    // block 1 takes blocks 1 and 2 in one go.
    uint64_t end = written                  ? (index + 1) * Scratch::kBlock
                   : block != blocks_.end() ? block->first * Scratch::kBlock
                                            : UINT64_MAX;
    size_t part = size_t(std::min<uint64_t>(size, end - at));
    if (written)
      scratch_->read(block->second, at % Scratch::kBlock, next, part);
    else
      readFile(at, next, part);
    next += part;
    at += part;
    size -= part;
  }
}

void Content::readFile(uint64_t at, char* to, size_t size) const {
  size_t known = at < fileSize_ ? size_t(std::min<uint64_t>(size, fileSize_ - at)) : 0;
  memset(to + known, 0, size - known);
  // Without a file runs_ is empty, and runAt() could not be called.
  if (!known) return;
  for (auto run = runAt(runs_, at); known; ++run) {
    uint64_t end = run + 1 == runs_.end() ? fileSize_ : run[1].start;
    size_t part = size_t(std::min<uint64_t>(known, end - at));
    file_->read(run->place + (at - run->start), to, part);
    to += part;
    at += part;
    known -= part;
  }
}

void Content::write(uint64_t at, const void* from, size_t size, size_t& done) {
  done = 0;
  if (!size) return;
  // Subtracting from kLargest avoids the overflow that at + size could have.
  if (size > kLargest || at > kLargest - size) fail(STG_E_MEDIUMFULL);
  if (fitsMemory(std::max(size_, at + size))) {
    if (memory_.size() < at + size) memory_.resize(at + size);
    memcpy(memory_.data() + at, from, size);
    size_ = memory_.size();
    done = size;
    return;
  }
  leaveMemory();
  while (done < size) {
    size_t offset = at % Scratch::kBlock, part = std::min(size - done, Scratch::kBlock - offset);
    const char* next = static_cast<const char*>(from) + done;
    uint64_t index = at / Scratch::kBlock;
    // Zeros need no block where nothing but zeros is.
    if (!isHole(index) || !isZero(next, part)) scratch_->write(ownBlock(index), offset, next, part);
    at += part;
    done += part;
    // Grows with each part, so it agrees with done if a later block throws.
    size_ = std::max(size_, at);
  }
}

void Content::resize(uint64_t size) {
  if (size > kLargest) fail(STG_E_MEDIUMFULL);
  if (inMemory_ && size <= kSmall) {
    memory_.resize(size);
  } else {
    leaveMemory();
    uint64_t index = size / Scratch::kBlock;
    size_t kept = size % Scratch::kBlock;
    if (size < size_ && kept && blocks_.contains(index)) {  // zeros must follow, should the stream grow again
      std::string zeros(size_t(std::min<uint64_t>(Scratch::kBlock - kept, size_ - size)), 0);
      scratch_->write(ownBlock(index), kept, zeros.data(), zeros.size());
    }
    // The write above can throw, so it comes before anything is dropped. A block kept in part
    // stays: cutting to two blocks and 10 bytes drops from block 3 on, cutting to exactly two from
    // block 2 on.
    auto first = blocks_.lower_bound(index + (kept != 0));
    for (auto block = first; block != blocks_.end(); ++block) scratch_->drop(block->second);
    blocks_.erase(first, blocks_.end());
    // File bytes past the cut must not come back: cut from 9000 to 5000 and grown again, the
    // stream reads zeros from 5000 on.
    fileSize_ = std::min(fileSize_, size);
  }
  size_ = size;
}

void Content::moveTo(std::shared_ptr<DataFile> file, Runs runs) {
  for (auto& [index, block] : blocks_) scratch_->drop(block);
  blocks_.clear();
  memory_ = {};
  inMemory_ = false;
  file_ = std::move(file);
  runs_ = std::move(runs);
  // Rises to size_ even after a cut, since the new file also holds the zeros that followed the old
  // one's bytes.
  fileSize_ = size_;
}

bool Content::fitsMemory(uint64_t size) {
  if (size > kSmall || inMemory_) return size <= kSmall;
  if (!blocks_.empty()) return false;  // What has been large stays in its blocks.
  std::string bytes(size_, 0);
  // Must come before inMemory_ is set, or read() would look in memory_. These are at most kSmall
  // bytes, as write() asks for no less than size_.
  read(0, bytes.data(), bytes.size());
  memory_ = std::move(bytes);
  inMemory_ = true;
  file_ = nullptr;
  runs_.clear();
  fileSize_ = 0;
  return true;
}

void Content::leaveMemory() {
  if (!inMemory_) return;
  // If newBlock() throws, the map has no entry yet and the content is still whole in memory.
  if (size_) blocks_[0] = newBlock(memory_);
  memory_ = {};
  inMemory_ = false;
}

uint32_t Content::newBlock(const std::string& bytes) {
  uint32_t block = scratch_->add();
  try {
    scratch_->write(block, 0, bytes.data(), bytes.size());
  } catch (...) {
    scratch_->drop(block);
    throw;
  }
  return block;
}

// Copies a block that another state of the stream owns too, or the file's bytes.
uint32_t Content::ownBlock(uint64_t index) {
  auto found = blocks_.find(index);
  if (found != blocks_.end() && !scratch_->isShared(found->second)) return found->second;
  uint64_t start = index * Scratch::kBlock;
  // The last block has fewer bytes to copy, and one past the end has none.
  std::string bytes(start < size_ ? size_t(std::min<uint64_t>(Scratch::kBlock, size_ - start)) : 0, 0);
  read(start, bytes.data(), bytes.size());
  uint32_t block = newBlock(bytes);
  if (found == blocks_.end()) return blocks_[index] = block;
  // Given up after its bytes were read and copied, so a failure before this leaves the stream as
  // it was.
  scratch_->drop(found->second);
  return found->second = block;
}

}  // namespace vr
