/*
 * Reads one piece of a record set from its stream in the report and saves it into a new one. A
 * piece is attached to a counted stream first; then it can be read whole or block by block. A save
 * leaves the piece untouched: keep, write and writePlain put the data into a new stream and
 * describe it in a separate place, and drop describes none. If the scope adopts the save, that
 * place replaces the piece's own and the old stream is closed; if it reverts, the new stream is
 * destroyed.
 */
#include "report/saved/stored_piece.h"

#include "framework/files/deflate.h"
#include "framework/files/implode.h"
#include "report/document/report_document.h"
#include "report/document/save_scope.h"
#include "report/saved/record_compressor.h"
#include "report/sources/data_source_base.h"

namespace vr {
namespace {

using Destroy = NamedStreamRegistry::Destroy;

ErrorCode transferFailed(ErrorCode cause) {
  return withCause(error::savedDataTransferFailed, cause);
}

// The main report owns a save, which a host may end long after the subreport has gone.
std::shared_ptr<RDReportDocument> keptSubreport(const NamedStreamRegistry* streams) {
  // A main report needs no keeping, so null is enough. For a subreport, Keep is paired with the
  // LetGo that runs when the last callback holding the pointer is gone.
  if (!streams || !streams->GetDocument().IsSubreport()) return nullptr;
  streams->GetDocument().Keep();
  return {&streams->GetDocument(), [](RDReportDocument* subreport) {
            subreport->LetGo();
          }};
}

// Others may move the file between two calls.
ByteSource rangeOf(QMFileBase& file, uint64_t offset, uint64_t length) {
  // The source remembers its own position and seeks before each read. For offset 100, length 50
  // and room for 32 it delivers 32 bytes from 100, then 18 from 132, then 0, which marks the end.
  // The file must outlive it.
  return [&file, offset, end = offset + length](void* to, size_t room, size_t& got) mutable -> ErrorCode {
    got = size_t(std::min<uint64_t>(room, end - offset));
    if (!got) return 0;
    if (auto e = file.Seek(int64_t(std::exchange(offset, offset + got)))) return e;
    return file.ReadAll(to, got);
  };
}

}  // namespace

StoredPiece::StoredPiece(DSDataSourceBase& source, std::string name) : source_(source) {
  where.name = std::move(name);
  where.format = Layout::Blocked;
}

ErrorCode StoredPiece::attach() {
  if (!exists()) return 0;
  counted_ = Ref<NamedStreamRegistry>(source_.GetStreamTable());
  if (!counted_) return QMSetError(error::memoryFull);
  counted_->AddUse(where.id, where.name);
  RDReportDocument& document = counted_->GetDocument();
  if (!source_.GetDocumentInterface()) source_.SetStorage(document.rootStorage.get());
  // New streams must not get an id that the file uses.
  document.nextStreamId = std::max(document.nextStreamId, where.id + 1);

  // The sum is made in 64 bits, so that a start and length near the 32-bit limit cannot wrap and
  // let a block outside the range pass.
  const uint64_t end = uint64_t(where.start) + where.length;
  for (const BlockRecord& block : blocks)
    if (block.offset < where.start || uint64_t(block.offset) + block.length > end) return damagedSavedData();
  return 0;
}

void StoredPiece::release() {
  // The stream is given back while where still names it. Afterwards the id is 0, which means no
  // stream, but the name and layout stay for the next save.
  if (counted_) counted_->ReleaseStream(where.id, where.name);
  counted_ = nullptr;
  // It is also called where memory has run out, and must need none.
  static_cast<PiecePlace&>(*this) = {{0, std::move(where.name), where.format}, {}};
  self_ = nullptr;  // A save that has not ended must not find the piece.
}

// ---- Reading

ErrorCode StoredPiece::openToRead(QMFileBase*& file) const {
  file = counted_ ? counted_->Open(where.id, where.name, NamedStreamRegistry::Mode::Read,
                                   source_.GetDocumentInterface())
                  : nullptr;
  return file ? ErrorCode() : QMSetError(error::savedDataStreamNotOpened);
}

ErrorCode StoredPiece::readWhole(const ByteSink& sink) const {
  QMFileBase* file;
  if (auto e = openToRead(file)) return e;
  // A shared stream holds other data around the piece, so the stored range limits the reading. A
  // private one has no stored range and may be compressed in either of two ways, which its first
  // byte tells.
  if (!isPrivate) return inflateAll(rangeOf(*file, where.start, where.length), sink);

  uint64_t length;
  uint8_t first;
  if (auto e = file->GetLength(length)) return e;
  if (auto e = file->SeekToBegin()) return e;
  if (auto e = file->ReadAll(&first, 1)) return e;
  const bool imploded = first <= uint8_t(ImplodeLiterals::Coded);  // no zlib stream begins so
  return (imploded ? explode : inflateAll)(rangeOf(*file, 0, length), sink);
}

ErrorCode StoredPiece::readBlock(size_t index, const ByteSink& sink) const {
  QMFileBase* file;
  if (auto e = openToRead(file)) return e;
  if (index >= blocks.size()) return damagedSavedData();
  return inflateAll(rangeOf(*file, blocks[index].offset, blocks[index].length), sink);
}

// ---- Saving

ErrorCode StoredPiece::keep(SaveScope& scope, PiecePlace& saved) {
  // When the report is saved in place, the stream stays where it is and the old description is
  // already right. Otherwise the compressed bytes are copied without being unpacked.
  saved = *this;
  if (source_.IsSavedInPlace()) return 0;
  QMFileBase* old;
  if (auto e = openToRead(old)) return transferFailed(e);
  return fillNewStream(scope, saved, [&](QMFileBase& target) -> ErrorCode {
    if (uint64_t(saved.where.start) + where.length > UINT32_MAX) return QMSetError(error::diskFull);
    // Block offsets count from the start of the stream, so they move with the piece: from start
    // 1000 to start 200, offset 1500 becomes 700. The difference is negative there, but unsigned
    // arithmetic wraps back to the right sum.
    for (BlockRecord& block : saved.blocks) block.offset += saved.where.start - where.start;
    uint64_t copied;
    return QMCopyFileRange(*old, where.start, where.length, target, copied);
  });
}

ErrorCode StoredPiece::write(SaveScope& scope, Layout layout, uint32_t recordCount,
                             const std::function<ErrorCode(RecordCompressor&)>& contents, PiecePlace& saved) {
  // The id and start are filled in by fillNewStream. The compressor gets the same place, because
  // nothing here sets the length or the blocks.
  saved = {{0, where.name, layout}, {}, false, recordCount};
  return fillNewStream(scope, saved, [&](QMFileBase& target) {
    RecordCompressor compressor(target, saved);
    return guarded([&] { return contents(compressor); });
  });
}

ErrorCode StoredPiece::writePlain(SaveScope& scope, const std::function<ErrorCode(QMFileBase&)>& fill,
                                  PiecePlace& saved) {
  saved = {{0, where.name, Layout::Whole}, {}};
  return fillNewStream(scope, saved, [&](QMFileBase& target) -> ErrorCode {
    if (auto e = guarded([&] { return fill(target); })) return e;
    uint64_t end;
    if (auto e = target.GetLength(end)) return e;
    if (end > UINT32_MAX) return QMSetError(error::diskFull);
    // The length leaves out what stood in the stream before: with start 300 and end 1000 it is
    // 700. The check above keeps the end within 32 bits.
    saved.where.length = uint32_t(end) - saved.where.start;
    return 0;
  });
}

void StoredPiece::drop(SaveScope& scope, Layout layout, PiecePlace& saved) {
  // Id 0 says that the piece has no stream in the new file. The old stream is closed on adoption,
  // not now, as the save may still be reverted.
  saved = {{0, where.name, layout}, {}};
  replaceOnAdopt(scope, saved);
}

ErrorCode StoredPiece::fillNewStream(SaveScope& scope, PiecePlace& saved,
                                     const std::function<ErrorCode(QMFileBase&)>& fill) {
  // The id and start must be in saved before fill runs, since keep uses the start to move its
  // blocks. The undo step is registered before the stream is created, so that a failure in any
  // later step is covered by it.
  if (auto e = source_.ReserveStream(0, where.name, saved.where.id)) return transferFailed(e);
  Ref<NamedStreamRegistry> streams(source_.GetStreamTable());
  // By then the document has its old storage again, so a copy keeps the stream.
  scope.onRevert([streams, kept = keptSubreport(streams.get()), made = saved.where] {
    static_cast<void>(streams->Close(made.id, made.name, Destroy::Now));
    static_cast<void>(streams->CloseAll());
  });

  QMFileBase* target = streams->Open(saved.where.id, where.name, NamedStreamRegistry::Mode::Create);
  if (!target) return transferFailed(QMSetError(error::savedDataStreamNotOpened));
  uint64_t start;
  if (auto e = target->SeekToEnd(start)) return transferFailed(e);
  if (start > UINT32_MAX) return transferFailed(QMSetError(error::diskFull));
  saved.where.start = uint32_t(start);
  if (auto e = fill(*target)) return transferFailed(e);
  // This comes after fill has succeeded, so a half-written stream can never replace the piece.
  replaceOnAdopt(scope, saved);
  return 0;
}

void StoredPiece::replaceOnAdopt(SaveScope& scope, const PiecePlace& saved) {
  Ref<NamedStreamRegistry> streams(source_.GetStreamTable());
  // The callback holds this pointer weakly. Once release has cleared it, the callback finds
  // nothing and leaves the piece alone.
  if (!self_) self_ = std::make_shared<StoredPiece*>(this);
  scope.onAdopt([self = std::weak_ptr(self_), streams, kept = keptSubreport(streams.get()), saved] {
    if (!streams) return;
    static_cast<void>(streams->CloseAll());
    auto alive = self.lock();
    if (!alive) {  // released since; the file still names what was written
      if (saved.where.id)
        static_cast<void>(streams->Close(saved.where.id, saved.where.name, Destroy::WhenSafe));
      return;
    }
    StoredPiece& piece = **alive;
    // The old stream must be closed before the next assignment, which overwrites the id and name
    // it is known by.
    if (piece.counted_)
      static_cast<void>(piece.counted_->Close(piece.where.id, piece.where.name, Destroy::Now));
    static_cast<PiecePlace&>(piece) = saved;
    piece.counted_ = saved.where.id ? streams : nullptr;
    piece.source_.SetStorage(streams->GetDocument().rootStorage.get());
  });
}

}  // namespace vr
