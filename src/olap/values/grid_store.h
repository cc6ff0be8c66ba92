// The values of a report's OLAP grids, so that its pages, exports and charts ask the cube once for each
// member of a slice. They are saved with the report's data, and then need no cube:
//
//   107 { format: 0 without values, 1536 imploded, 2048 plain; [stream, its length] }
//   stream "OlapGridStream"   see value_cache.h
#pragma once
#include "olap/values/value_cache.h"
#include "report/needs/olap.h"

namespace vr {

class OlapGridStore final : public OlapGridValues {
 public:
  explicit OlapGridStore(RDReportDocument& document) : document_(document), cache_(document) {}
  ~OlapGridStore() override;

  // The values for the slices at the reader's record. Null if they are not here and not to be read from the
  // cube. Answers the errors of ReadOlapGrid and of the fields that tell the members of slices.
  enum class WhenMissing : uint8_t { ReadCube, GiveNull };
  ErrorCode GetGridData(DSRecordReader&, RDOlapGridObject&, Ref<DSOLAPGrid>&,
                        WhenMissing = WhenMissing::ReadCube);
  // Forgets its values, until a grid shows the same again: undo may bring it back while the cube is away.
  void InvalidateObject(RDOlapGridObject&);
  void Reset() override;
  ErrorCode OpenCubes() override;
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

  // All answer error::sourceDataTransferFailed with the cause. What could not be read is forgotten.
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&) override;
  ErrorCode LoadArchive(QMArchive&) override;

 private:
  struct Watched {
    RDOlapGridObject* object;
    std::string shown;  // what its values depend on; the object may be gone when that is needed
  };
  std::vector<Watched>::iterator find(const QMObject*);
  void watch(RDOlapGridObject&);
  ErrorCode readStream(uint16_t format, uint32_t id);

  RDReportDocument& document_;
  SpilledValueCache cache_;
  std::vector<Watched> watched_;  // those that have values here
};

}  // namespace vr
