// One owner's part of a stream of saved data: a single zlib stream (Layout::Whole), one for each page
// (Layout::Blocked), or bytes as their owner writes them. A save changes nothing here until the document
// lives in what was written.
//
//   loading   read `where` and `blocks` from the owner's record, then attach()
//   saving    keep(), write() or drop(); put what they leave in `saved` into the owner's record
#pragma once
#include <functional>

#include "framework/files/compression.h"
#include "report/saved/kinds.h"
#include "report/saved/stream_descriptor.h"
#include "report/saved/stream_registry.h"

namespace vr {

class DSDataSourceBase;
class RecordCompressor;
class SaveScope;

struct PiecePlace {
  StreamDescriptor where;
  std::vector<BlockRecord> blocks;
  bool isPrivate = false;  // In old reports the piece is the whole stream, which may be imploded.
  uint32_t records = 0;    // how many it holds, for the owner to see whether more have come; not stored
};

class StoredPiece : public PiecePlace {
 public:
  // A new piece has no stream, and the format Layout::Blocked.
  StoredPiece(DSDataSourceBase&, std::string name);
  StoredPiece(const StoredPiece&) = delete;
  ~StoredPiece() { release(); }

  bool exists() const { return where.id != 0; }
  ErrorCode attach();  // counts a use of the stream. Blocks that lie outside the piece are damage.
  void release();      // Afterwards it is in no stream, whatever becomes of a save that has not ended.

  // Reading gives the inflated bytes. It answers error::savedDataStreamNotOpened if there is no such stream.
  ErrorCode readWhole(const ByteSink&) const;
  ErrorCode readBlock(size_t index, const ByteSink&) const;
  // For an owner that reads for himself. The file is good until the next call for the same stream.
  ErrorCode openToRead(QMFileBase*&) const;

  // ---- Saving. Failures answer error::savedDataTransferFailed.
  bool canKeep(Layout layout, uint32_t recordCount) const {
    return exists() && !isPrivate && where.format == layout && records == recordCount;
  }
  ErrorCode keep(SaveScope&, PiecePlace& saved);  // it stays in place, or its bytes are copied
  // Writes the piece afresh. Meanwhile it can still be read; once the save is adopted, the old blocks are
  // gone.
  ErrorCode write(SaveScope&, Layout, uint32_t recordCount,
                  const std::function<ErrorCode(RecordCompressor&)>& contents, PiecePlace& saved);
  // Like write, but `fill` appends the bytes to the file as they are to lie there.
  ErrorCode writePlain(SaveScope&, const std::function<ErrorCode(QMFileBase&)>& fill, PiecePlace& saved);
  void drop(SaveScope&, Layout, PiecePlace& saved);  // the new file goes without it

 private:
  ErrorCode fillNewStream(SaveScope&, PiecePlace& saved, const std::function<ErrorCode(QMFileBase&)>& fill);
  void replaceOnAdopt(SaveScope&, const PiecePlace&);

  DSDataSourceBase& source_;
  Ref<NamedStreamRegistry> counted_;    // where its use is counted
  std::shared_ptr<StoredPiece*> self_;  // a save that ends later finds it by this
};

}  // namespace vr
