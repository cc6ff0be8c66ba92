// What belongs to single drawings of charts and maps. As yet there is nothing to keep.
#include "charts/values/drawings.h"

#include "report/sources/source_records.h"

namespace vr {
namespace {

// 0x43 { whether drawings were changed one by one }   0x44
template <class Store>
class NoDrawings : public Store {
 public:
  // Writes what LoadTSLV below accepts: a 0x43 record with one short, false, and then the mark
  // 0x44. The first step that fails ends the save with its error, so a part of the record may
  // already be in the stream.
  ErrorCode SaveTSLV(QMTSLVStream& stream) override {
    bool customized = false;
    FieldSink sink(stream, true);
    if (auto e = sink.Begin(kTag, kSourceRecordVersion, 1)) return e;
    if (auto e = TransferValue(sink, customized, As::Short)) return e;
    if (auto e = sink.End()) return e;
    return writeMark(stream, kEnd);
  }
  ErrorCode LoadTSLV(QMTSLVStream& stream) override {
    bool customized = false;
    FieldSink sink(stream, false);
    sink.stopTag = kEnd;
    if (auto e = sink.Begin(kTag, kSourceRecordVersion, 1)) return e;
    if (auto e = TransferValue(sink, customized, As::Short)) return e;
    // A true flag says that single drawings were changed, and there is nowhere to keep that. Going
    // on would lose it at the next save, which always writes false, so the load fails here, before
    // the record is ended and the closing mark read.
    if (customized) return QMSetError(error::notImplemented);
    if (auto e = sink.End()) return e;
    return readMark(stream, kEnd, kEnd);
  }
  void Discard(const RDReportObject&) override {}
  void Refresh(const RDReportObject&) override {}
  // The word 0 is all that is written for an object; LoadOfObject reads it back as a count of
  // none.
  ErrorCode SaveOfObject(QMArchive& archive, const RDReportObject&) override { return archive.WriteWord(0); }
  ErrorCode LoadOfObject(QMArchive& archive, RDReportObject&) override {
    uint16_t count;
    if (auto e = archive.ReadWord(count)) return e;
    // A count of 0 succeeds with nothing more to read. A count of 2, say, is refused, and whatever
    // follows it stays unread in the archive.
    return count ? QMSetError(error::notImplemented) : 0;
  }
  void Discard(const DSDataSourceBase&, bool) override {}
  void Refresh(const DSDataSourceBase&) override {}
  void Move(const DSDataSourceBase&, DSDataSourceBase&) override {}
  void Touch(const DSDataSourceBase&) override {}

 private:
  static constexpr uint16_t kTag = 0x43, kEnd = 0x44;
};

class NoInstances : public NoDrawings<DSObjectInstanceManager> {
  ErrorCode GetInstance(DSRecordReader&, RDAnalysisObject&, Ref<DSObjectInstance>&) override {
    return QMSetError(error::notImplemented);
  }
};

// Readers fill the grids again when the records with their numbers are missing.
class NoGrids : public NoDrawings<DSGridManager> {
  // Replaces the records of NoDrawings by nothing at all. Saving and loading have to change
  // together: a load that expected 0x43 would fail on a stream where this save wrote nothing.
  ErrorCode SaveTSLV(QMTSLVStream&) override { return 0; }
  ErrorCode LoadTSLV(QMTSLVStream&) override { return 0; }
  ErrorCode GetGrid(DSRecordReader&, const RDAnalysisObject&, Ref<DSAnalysisGrid>&) override {
    return QMSetError(error::notImplemented);
  }
};

}  // namespace

// Each call makes a new store that the caller owns. The document is not used, so the store holds
// no reference to it.
std::unique_ptr<DrawingStore> createObjectInstanceManager(RDReportDocument&) {
  return std::make_unique<NoInstances>();
}
std::unique_ptr<DrawingStore> createGridManager(RDReportDocument&) {
  return std::make_unique<NoGrids>();
}

}  // namespace vr
