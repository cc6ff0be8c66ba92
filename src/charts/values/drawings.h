// What a report keeps for each drawing of its charts and maps, and how a page finds it. Both stores belong to
// the data source manager: GetObjectInstanceManager, GetGridManager.
//
// Each drawing belongs to the data source whose records it shows. When that reads or totals them anew, all
// that follows from them goes. When the data source itself ends, only instances stay that somebody has
// changed, and the next data source with equal parameters has them again.
//
// Numbers that are evaluated while printing belong to the drill-down that shows them: there, running totals
// begin anew.
#pragma once
#include <atomic>
#include <unordered_map>

#include "charts/values/analysis_grid.h"
#include "charts/values/object_instance.h"
#include "report/needs/charts.h"
#include "report/sources/parameters.h"

namespace vr {

class DSRecordReader;

// What the two stores have in common.
template <class Key, class Drawing>
class DrawingsBySource : public DrawingStore {
 public:
  ~DrawingsBySource() override;

  void Discard(const RDReportObject&) override;
  void OnDependencyChanged(QMObject* source, int32_t hint, intptr_t value) override;

 protected:
  struct OfSource {
    DSDataSourceBase& source;
    std::unordered_map<Key, Ref<Drawing>, typename Key::Hash> drawings = {};
  };
  OfSource* find(const DSDataSourceBase&);
  Ref<Drawing> findDrawing(const DSDataSourceBase&, const Key&);  // null if there is none
  void keep(DSDataSourceBase&, const Key&, Ref<Drawing>);
  virtual void onSourceEnded(OfSource&) {}

  std::unordered_map<const DSDataSourceBase*, OfSource> sources_;
};

// Where the drawing of an instance stands. For each group around it there is its place in a custom order, or
// 200, and its value. Values that differ only behind the second decimal share an instance.
struct DSObjectInstanceKey {
  const RDAnalysisObject* object;
  std::vector<uint32_t> groupNumbers = {};
  std::vector<std::string> groupValues = {};

  bool operator==(const DSObjectInstanceKey&) const = default;
  struct Hash {
    size_t operator()(const DSObjectInstanceKey&) const;
  };
};

class DSObjectInstanceManager final : public DrawingsBySource<DSObjectInstanceKey, DSObjectInstance> {
 public:
  explicit DSObjectInstanceManager(RDReportDocument& document) : document_(document) {}

  // No other report that this process opens has it: a pasted chart tells by it whether it comes from here.
  uint64_t GetReportNumber() const { return reportNumber_; }

  // The object's drawing for the groups of the reader's current record. Made if there is none.
  ErrorCode GetInstance(DSRecordReader&, RDAnalysisObject&, Ref<DSObjectInstance>&);

  // Gives the look to those of the map's drawings that have one of their own.
  void ApplyToOwnStyles(const RDMapObject&, const RDMapStyle&);

  using DrawingsBySource::Discard;
  void Discard(const RDReportObject&) override;
  void Refresh(const RDReportObject&) override;
  void Refresh(const DSDataSourceBase&) override;
  ErrorCode SaveOfObject(QMArchive&, const RDReportObject&) override;
  ErrorCode LoadOfObject(QMArchive&, RDReportObject&) override;
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&) override;

 private:
  struct Waiting {  // What somebody has changed, for a data source that may come back.
    std::unique_ptr<DSDataSourceParameters> parameters;
    std::vector<std::pair<DSObjectInstanceKey, Ref<DSObjectInstance>>> instances;
  };
  void onSourceEnded(OfSource&) override;
  void adoptWaiting(DSDataSourceBase&);
  void adoptAllWaiting();  // Call it before a save: a data source may be there whose pages nobody has seen.
  void add(DSDataSourceBase&, const DSObjectInstanceKey&, Ref<DSObjectInstance>);  // one that was read
  ErrorCode loadInstances(QMTSLVStream&);

  static inline std::atomic<uint64_t> nextReportNumber_ = 1;
  const uint64_t reportNumber_ = nextReportNumber_++;
  RDReportDocument& document_;
  Ref<DrawingCache> cache_ = makeRef<DrawingCache>();
  std::vector<Waiting> waiting_;
};

struct DSGridKey {
  const RDAnalysisObject* object;
  uint16_t level;
  uint32_t position;  // where the records of its group begin, as they were read

  bool operator==(const DSGridKey&) const = default;
  struct Hash {
    size_t operator()(const DSGridKey&) const;
  };
};

class DSGridManager final : public DrawingsBySource<DSGridKey, DSAnalysisGrid> {
 public:
  explicit DSGridManager(RDReportDocument& document) : document_(document) {}

  // The numbers of that drawing. Null where there are none, and after a cancel.
  ErrorCode GetGrid(DSRecordReader&, const RDAnalysisObject&, Ref<DSAnalysisGrid>&);

  using DrawingsBySource::Discard;
  void DiscardOfGrid(const RDReportObject&);  // the numbers of all that show that grid
  void Refresh(const RDReportObject& object) override { Discard(object); }
  void Refresh(const DSDataSourceBase&) override;
  ErrorCode SaveOfObject(QMArchive&, const RDReportObject&) override { return 0; }
  ErrorCode LoadOfObject(QMArchive&, RDReportObject&) override { return 0; }
  ErrorCode SaveTSLV(QMTSLVStream&) override;
  ErrorCode LoadTSLV(QMTSLVStream&) override;

 private:
  ErrorCode loadGrids(QMTSLVStream&);

  RDReportDocument& document_;
};

// Fills the grids of a footer's charts and maps that rest on what is evaluated while printing. Call it at the
// first record of the group: only there the running totals are those with which the group begins.
ErrorCode FeedFooterAnalysisObjects(DSRecordReader&, const RDAreaPair&);

}  // namespace vr
