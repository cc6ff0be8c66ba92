#include "plugins/database/common/xbase/memo_file.h"

#include "platform/ole/byte_reader.h"

namespace vr::xbase {
namespace {

constexpr uint32_t kUsualMemoBlockSize = 512;
constexpr size_t kFoxProBlockSizeAt = 6, kDBase4BlockSizeAt = 20;
constexpr size_t kMemoHeadSize = 8, kMemoLengthAt = 4;
constexpr std::string_view kDBase4MemoMark("\xFF\xFF\x08\x00", 4);
constexpr char kDBase3MemoEnd = 0x1A;

uint32_t blocksOf(uint64_t bytes) {
  return uint32_t((bytes + kUsualMemoBlockSize - 1) / kUsualMemoBlockSize);
}

}  // namespace

MemoFile::MemoFile(SourceFile file, MemoFormat format) : file_(std::move(file)), format_(format) {
  if (format == MemoFormat::FoxPro) blockSize_ = bigEndianAt<uint16_t>(file_.read(kFoxProBlockSizeAt, 2), 0);
  if (format == MemoFormat::DBase4)
    blockSize_ = littleEndianAt<uint16_t>(file_.read(kDBase4BlockSizeAt, 2), 0);
  if (blockSize_ == 0) blockSize_ = kUsualMemoBlockSize;
}

std::string MemoFile::read(uint32_t block) {
  const uint64_t start = uint64_t(block) * blockSize_;
  if (start >= file_.size()) file_.failAsDamaged();
  if (format_ == MemoFormat::FoxPro) {
    const auto length = bigEndianAt<uint32_t>(file_.read(start, kMemoHeadSize), kMemoLengthAt);
    return file_.read(start + kMemoHeadSize, length);
  }

  // One .dbt may hold memos of both forms.
  const std::string head = file_.readUpTo(start, kMemoHeadSize);
  if (head.size() < kMemoHeadSize || !head.starts_with(kDBase4MemoMark)) return readToEndMark(start);
  const auto length = littleEndianAt<uint32_t>(head, kMemoLengthAt);
  if (length < kMemoHeadSize) file_.failAsDamaged();
  return file_.read(start + kMemoHeadSize, length - kMemoHeadSize);
}

// The end of the file ends a memo too.
std::string MemoFile::readToEndMark(uint64_t start) {
  std::string memo;
  for (;;) {
    const std::string more = file_.readUpTo(start + memo.size(), kUsualMemoBlockSize);
    const size_t end = more.find(kDBase3MemoEnd);
    memo.append(more, 0, end);
    if (more.empty() || end != more.npos) return memo;
  }
}

// ---- Writing

MemoWriter::MemoWriter(const std::string& path)
    : file_(std::make_unique<CFile>(
          path, CFile::modeCreate | CFile::modeNoTruncate | CFile::modeReadWrite | CFile::shareDenyNone)) {
  if (file_->GetLength() == 0) {
    std::string head(kUsualMemoBlockSize, '\0');
    // The higher of the two bytes; the lower one is 0.
    head[kDBase4BlockSizeAt + 1] = char(kUsualMemoBlockSize >> 8);
    file_->Write(head.data(), head.size());
    nextBlock_ = 1;
    flush();
  }
  nextBlock_ = blocksOf(file_->GetLength());  // The last block need not be full.
}

uint32_t MemoWriter::add(std::string_view bytes) {
  // Every program knows the older form, but its end may stand in a blob.
  std::string memo(bytes);
  if (bytes.find(kDBase3MemoEnd) == bytes.npos && !bytes.starts_with(kDBase4MemoMark)) {
    // The mark stands twice, as other programs write it.
    memo.append(2, kDBase3MemoEnd);
  } else {
    memo = kDBase4MemoMark;
    appendNumber(memo, uint32_t(bytes.size() + kMemoHeadSize));
    memo += bytes;
  }
  const uint32_t block = nextBlock_, count = blocksOf(memo.size());
  memo.resize(size_t(count) * kUsualMemoBlockSize);
  file_->Seek(int64_t(block) * kUsualMemoBlockSize, CFile::begin);
  file_->Write(memo.data(), memo.size());
  nextBlock_ += count;
  return block;
}

void MemoWriter::flush() {
  file_->Seek(0, CFile::begin);
  file_->Write(&nextBlock_, sizeof nextBlock_);
}

}  // namespace vr::xbase
