// The stored forms of instances.
//
//   76 { 8 shorts, 2 lists of elements, own style, 0, [data range] }   [the style's record]   key   77
//
// The data range is stored less 5, 3, 5 and 3: what the chart engine adds to series and groups
// (kRangeSeriesBase and kRangeGroupBase in chart_engine_api.h). Elements are read and dropped.
#include "charts/maps/map_instance.h"
#include "charts/values/object_instance.h"
#include "report/sources/source_records.h"

namespace vr {
namespace {

constexpr uint16_t kChartInstanceTag = 76;
constexpr int16_t kRangeOffsets[] = {5, 3, 5, 3};

// Writes zeros, or reads and drops as many shorts. Nothing is kept of them, but their room in the
// stored form must stay, or what comes behind is read from the wrong place.
ErrorCode transferUnused(FieldSink& sink, size_t shorts) {
  for (; shorts; --shorts) {
    int16_t unused = 0;
    if (auto e = TransferValue(sink, unused, As::Short)) return e;
  }
  return 0;
}

// Object, series, group and a value, as older reports had them for parts of a chart.
ErrorCode transferNoElements(FieldSink& sink) {
  // Writing gives the count 0 and so no elements. Reading steps over three shorts and a DWord for
  // each, which makes six shorts and two DWords for a count of 2. A count below 0 is taken as
  // none.
  int16_t count = 0;
  if (auto e = TransferValue(sink, count, As::Short)) return e;
  for (; count > 0; --count) {
    uint32_t value = 0;
    if (auto e = transferUnused(sink, 3)) return e;
    if (auto e = TransferValue(sink, value, As::DWord)) return e;
  }
  return 0;
}

struct ChartDrawing {
  bool hasOwnStyle = false;
  std::optional<std::array<int16_t, 4>> dataRange;
};

ErrorCode transferDataRange(FieldSink& sink, ChartDrawing& drawing) {
  bool hasRange = drawing.dataRange.has_value();
  if (auto e = TransferValue(sink, hasRange, As::Short); e || !hasRange) return e;
  if (!drawing.dataRange) drawing.dataRange.emplace();
  for (size_t i = 0; i < drawing.dataRange->size(); ++i) {
    // The offsets hold for records only. A range of 6, 4, 9, 7 is stored as 1, 1, 4, 4 in a record
    // and gets its offsets back when read, while an archive keeps 6, 4, 9, 7.
    const int16_t offset = sink.Records() ? kRangeOffsets[i] : int16_t(0);
    int16_t stored = int16_t((*drawing.dataRange)[i] - offset);
    if (auto e = TransferValue(sink, stored, As::Short)) return e;
    (*drawing.dataRange)[i] = int16_t(stored + offset);
  }
  return 0;
}

constexpr Step<ChartDrawing> kChartDrawingSteps[] = {
    call<[](FieldSink& sink, ChartDrawing&) {
      return transferUnused(sink, 8);
    }>(),
    call<[](FieldSink& sink, ChartDrawing&) {
      return transferNoElements(sink);
    }>(),
    call<[](FieldSink& sink, ChartDrawing&) {
      return transferNoElements(sink);
    }>(),
    field<&ChartDrawing::hasOwnStyle>(As::Short),
    constant<0>(As::Short, {.group = 1}),
    call<transferDataRange>({.group = 1}),
};
constexpr RecordForm<ChartDrawing> kChartDrawingForm{kChartInstanceTag, kSourceRecordVersion, 4,
                                                     kChartDrawingSteps};

// A pie has five numbers more. The chart's own type decides, since that of a single drawing comes later.
ErrorCode transferArchived(FieldSink& sink, const RDChartObject& chart, ChartDrawing& drawing) {
  const RDChartStyle* style = chart.GetChartStyle();
  if (auto e = transferUnused(sink, 3)) return e;
  // A pie thus has nine unused shorts and two lists, another chart four and one. A missing style
  // counts as no pie. The chart must be of the same sort at saving and at loading, as the archive
  // does not tell which form it has.
  if (style && style->settings.types.IsPie()) {
    if (auto e = transferUnused(sink, 5)) return e;
    if (auto e = transferNoElements(sink)) return e;
  }
  if (auto e = transferNoElements(sink)) return e;
  if (auto e = transferUnused(sink, 1)) return e;
  if (auto e = transferDataRange(sink, drawing)) return e;
  return TransferValue(sink, drawing.hasOwnStyle, As::Short);
}

}  // namespace

ErrorCode DSChartInstance::Save(FieldSink& sink) const {
  // A copy, since the transfer needs something that it may change. Its first member tells the
  // reader whether a style comes behind.
  ChartDrawing drawing{HasOwnStyle(), dataRange};
  if (auto e = sink.Records() ? Transfer(sink, drawing, kChartDrawingForm)
                              : transferArchived(sink, GetChartObject(), drawing))
    return e;
  if (!ownStyle_) return 0;
  return sink.Records() ? ownStyle_->SaveTSLV(*sink.Records()) : ownStyle_->StoreToArchive(*sink.Archive());
}

// Records: behind the header of the first.
ErrorCode DSChartInstance::Load(FieldSink& sink, const RDAnalysisObject* inArchive, Maker& make) {
  ChartDrawing drawing;
  Ref<RDChartStyle> style;
  if (sink.Records()) {
    // Fields only, as loadInstances has already read the header to find the kind. The record must
    // then be ended here before the style's own record can be read.
    if (auto e = TransferFields(sink, drawing, kChartDrawingSteps)) return e;
    if (auto e = sink.Records()->EndReadRecord()) return e;
    if (auto e = drawing.hasOwnStyle ? RDChartStyle::ReadFromStream(*sink.Records(), style) : ErrorCode())
      return e;
  } else {
    // Not null in this branch: LoadOfObject passes its object, after it has compared the kinds.
    const auto& chart = static_cast<const RDChartObject&>(*inArchive);
    if (auto e = transferArchived(sink, chart, drawing)) return e;
    if (drawing.hasOwnStyle) {
      if (auto e = RDChartStyle::ReadFromArchive(*sink.Archive(), *chart.GetReportDefinition(), style))
        return e;
      style->TakeNewId();  // The original may still be there.
    }
  }
  // Captures copies, because it is called after Load has returned, once the object is known. The
  // cast holds since both loaders compare the object's kind first.
  make = [=](RDAnalysisObject& object) {
    auto instance = makeRef<DSChartInstance>(static_cast<RDChartObject&>(object));
    instance->dataRange = drawing.dataRange;
    instance->ownStyle_ = style;
    return Ref<DSObjectInstance>(instance.get());
  };
  return 0;
}

namespace {

template <class Instance, class Object>
Ref<DSObjectInstance> makeInstance(RDAnalysisObject& object) {
  return Ref<DSObjectInstance>(makeRef<Instance>(static_cast<Object&>(object)).get());
}

// The tags and archive kinds stand in saved reports and archives, so changing one makes those
// unreadable. The tags must differ, as loadInstances takes the first row that fits.
constexpr DrawingKind kKinds[] = {
    {&RDReportObject::IsChartObject, kChartInstanceTag, 77, 4, makeInstance<DSChartInstance, RDChartObject>,
     DSChartInstance::Load},
    {&RDReportObject::IsMapObject, DSMapInstance::kTag, DSMapInstance::kEndTag, 5,
     makeInstance<DSMapInstance, RDMapObject>, DSMapInstance::Load},
};

}  // namespace

std::span<const DrawingKind> drawingKinds() {
  return kKinds;
}

const DrawingKind* findDrawingKind(const RDReportObject& object) {
  for (const DrawingKind& kind : kKinds)
    if ((object.*kind.isOne)()) return &kind;
  return nullptr;
}

}  // namespace vr
