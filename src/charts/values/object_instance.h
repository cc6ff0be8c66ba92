// One drawing of a chart or a map: that of a group, or of the report. It keeps what belongs to this drawing
// alone; its numbers are those that were last bound to it.
//
// object_instance.cpp has the bodies, instance_stream.cpp the stored forms, drawings.h what finds an instance
// again. Pages hold the instances that they show.
#pragma once
#include <array>
#include <functional>
#include <list>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "charts/chart/chart_object.h"
#include "charts/maps/map_object.h"

namespace vr {

class DSObjectInstance;

// What the drawings of a report keep to be drawn faster. Above a megabyte, those that have it longest lose
// theirs.
class DrawingCache final : public QMRefObject {
 public:
  static constexpr size_t kMostBytes = 1 << 20;
  void Note(DSObjectInstance&);  // What it keeps may have changed.
  void Forget(DSObjectInstance&);
  size_t GetBytes() const { return bytes_; }

 private:
  std::list<DSObjectInstance*> holders_;
  size_t bytes_ = 0;
};

class DSObjectInstance : public QMRefObject {
 public:
  explicit DSObjectInstance(RDAnalysisObject& object) : object_(object) {}
  ~DSObjectInstance() override;

  RDAnalysisObject& GetObject() const { return object_; }
  const DSAnalysisGrid* GetValueGrid() const { return grid_.get(); }  // null until one is bound
  virtual void SetValueGrid(Ref<DSAnalysisGrid> grid) { grid_ = std::move(grid); }

  std::vector<std::string> groupValues;  // The names of the groups that it stands in, the outermost first.
  bool customized = false;               // Only those are saved.

  // ---- Pictures and the like, which can be made again. Whoever makes or drops them calls NoteCacheBytes.
  virtual size_t GetCacheBytes() const { return 0; }
  virtual void ClearCache() {}
  void NoteCacheBytes();
  void ShareCache(Ref<DrawingCache> cache) { cache_ = std::move(cache); }

  // ---- Stored forms, without the key. An archive is read for its object; in records the object comes last.
  virtual ErrorCode Save(FieldSink&) const = 0;
  using Maker = std::function<Ref<DSObjectInstance>(RDAnalysisObject&)>;  // gives an instance what was read

 protected:
  RDAnalysisObject& object_;

 private:
  friend class DrawingCache;
  Ref<DSAnalysisGrid> grid_;
  Ref<DrawingCache> cache_;
  size_t cachedBytes_ = 0;  // as the cache counts them
  std::list<DSObjectInstance*>::iterator inCache_;
};

// What differs between charts and maps.
struct DrawingKind {
  bool (RDReportObject::*isOne)() const;
  uint16_t tag, endTag, archiveKind;
  Ref<DSObjectInstance> (*make)(RDAnalysisObject&);
  ErrorCode (*load)(FieldSink&, const RDAnalysisObject* inArchive, DSObjectInstance::Maker&);
};
std::span<const DrawingKind> drawingKinds();
const DrawingKind* findDrawingKind(const RDReportObject&);  // null for other objects

class DSChartInstance : public DSObjectInstance {
 public:
  explicit DSChartInstance(RDChartObject& chart) : DSObjectInstance(chart) {}

  RDChartObject& GetChartObject() const { return static_cast<RDChartObject&>(object_); }
  RDChartStyle* GetChartStyle() const;  // its own, else the chart's
  // A chart of the report has one drawing: then the style becomes the chart's.
  void SetOwnStyle(Ref<RDChartStyle>);
  bool HasOwnStyle() const { return bool(ownStyle_); }

  std::optional<std::array<int16_t, 4>> dataRange;  // as the chart engine takes it

  ErrorCode Save(FieldSink&) const override;
  static ErrorCode Load(FieldSink&, const RDAnalysisObject* inArchive, Maker&);

 private:
  Ref<RDChartStyle> ownStyle_;
};

}  // namespace vr
