/*
 * Deflates pages and plain bytes onto the end of a stream. Whatever is written passes through
 * append, which lengthens the piece, so that end() tells where the next block begins. For blocks,
 * the calling thread gathers pages into batches, tasks deflate them, and the calling thread writes
 * the results in page order. A whole stream is deflated while it is read, and records no blocks.
 */
#include "report/saved/record_compressor.h"

#include <deque>
#include <future>
#include <thread>

#include "framework/files/deflate.h"
#include "report/saved/record_array.h"

namespace vr {
namespace {

constexpr size_t kMostThreads = 8;
constexpr size_t kBatchSize = 1 << 20;  // bytes of pages for one thread at a time

// Keeps a view, not a copy: the bytes must stay in place until the source is read out. At the end
// it gives 0 bytes.
ByteSource sourceOf(std::span<const std::byte> bytes) {
  return [bytes](void* to, size_t room, size_t& got) mutable -> ErrorCode {
    got = std::min(room, bytes.size());
    std::copy_n(bytes.begin(), got, static_cast<std::byte*>(to));
    bytes = bytes.subspan(got);
    return 0;
  };
}

struct Batch {
  struct Page {
    RecordBytes bytes;
    BlockRecord block;
  };
  std::vector<Page> pages;
  ErrorCode failure;

  ErrorCode gather(size_t& next, size_t count, const RecordCompressor::PageSource& source) {
    // The size is tested before each page is added, so a batch may exceed the limit by part of its
    // last page: of pages of 600 KB it takes two.
    for (size_t size = 0; next < count && size < kBatchSize; ++next) {
      Page& page = pages.emplace_back();
      if (auto e = source(next, page.bytes, page.block)) return e;
      size += page.bytes.size();
    }
    return 0;
  }
};

// The batch is taken and returned by value, so a running task shares no pages with the caller.
Batch deflated(Batch batch) {
  for (Batch::Page& page : batch.pages) {
    RecordBytes packed;
    batch.failure = deflateAll(sourceOf(page.bytes), [&](const void* bytes, size_t count) -> ErrorCode {
      auto* first = static_cast<const std::byte*>(bytes);
      packed.insert(packed.end(), first, first + count);
      return 0;
    });
    if (batch.failure) break;
    page.bytes = std::move(packed);
  }
  return batch;
}

}  // namespace

ErrorCode RecordCompressor::append(const void* bytes, size_t count) {
  // Compares with the room that is left, so no sum can wrap: start 100 and length 50 leave
  // 4294967145 bytes.
  if (count > UINT32_MAX - end()) return QMSetError(error::diskFull);
  if (auto e = target_.Write(bytes, count)) return e;
  piece_.where.length += uint32_t(count);
  return 0;
}

ErrorCode RecordCompressor::CompressArray(RecordArray& array, Layout layout) {
  if (layout == Layout::Blocked) return CompressPages(array);
  return CompressInOne(array.GetPageCount(), [&](size_t page, RecordBytes& image, BlockRecord& block) {
    return array.ReadImage(page, false, image, block);
  });
}

// ---- Blocks

ErrorCode RecordCompressor::CompressPages(RecordArray& array) {
  return CompressPages(array.GetPageCount(), [&](size_t page, RecordBytes& image, BlockRecord& block) {
    return array.ReadImage(page, true, image, block);
  });
}

ErrorCode RecordCompressor::CompressPages(size_t count, const PageSource& source) {
  if (piece_.blocks.size() + count > kMostPages) return QMSetError(error::notSupported);
  // hardware_concurrency may answer 0, which the clamp turns into 1.
  const size_t threads = std::clamp<size_t>(std::thread::hardware_concurrency(), 1, kMostThreads);
  std::deque<std::future<Batch>> running;
  for (size_t next = 0; next < count || !running.empty();) {
    if (next < count && running.size() < threads) {
      Batch batch;
      if (auto e = batch.gather(next, count, source)) return e;
      // The last is for this thread, as is any for which no other can be had.
      const auto launch = next == count ? std::launch::deferred : std::launch::async | std::launch::deferred;
      running.push_back(std::async(launch, deflated, std::move(batch)));
      continue;
    }
    // Taking the oldest batch first keeps the blocks in page order, even if a later batch is done
    // sooner. A deferred batch is deflated here, inside get().
    Batch batch = running.front().get();
    running.pop_front();
    if (batch.failure) return QMSetError(batch.failure);  // Each thread has an error chain of its own.
    for (auto& [bytes, block] : batch.pages) {
      // Must come before append, which moves end().
      block.offset = end();
      block.length = uint32_t(bytes.size());
      if (auto e = append(bytes.data(), bytes.size())) return e;
      piece_.blocks.push_back(std::move(block));
    }
  }
  return 0;
}

ErrorCode RecordCompressor::CompressBlock(const ByteSource& source, BlockRecord block) {
  if (piece_.blocks.size() >= kMostPages) return QMSetError(error::notSupported);
  block.offset = end();
  if (auto e = CompressStream(source)) return e;
  // The deflated length is known only now, as the distance that end() has moved.
  block.length = end() - block.offset;
  piece_.blocks.push_back(std::move(block));
  return 0;
}

// ---- Whole

ErrorCode RecordCompressor::CompressStream(const ByteSource& source) {
  return deflateAll(source, [this](const void* bytes, size_t count) { return append(bytes, count); });
}

ErrorCode RecordCompressor::CompressBytes(std::span<const std::byte> bytes) {
  return CompressStream(sourceOf(bytes));
}

ErrorCode RecordCompressor::CompressInOne(size_t count, const PageSource& source) {
  RecordBytes page;
  // The page is still empty, so the first read finds nothing and fetches page 0.
  ByteSource rest = sourceOf(page);
  size_t next = 0;
  return CompressStream([&](void* to, size_t room, size_t& got) -> ErrorCode {
    for (;;) {
      // An empty page must not end the stream, so 0 bytes are passed on only when no page is left.
      if (auto e = rest(to, room, got); e || got || next == count) return e;
      BlockRecord unused;
      if (auto e = source(next++, page, unused)) return e;
      // The source has refilled the page, so the old view no longer holds.
      rest = sourceOf(page);
    }
  });
}

}  // namespace vr
