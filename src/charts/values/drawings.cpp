/*
 * Finds or makes what is drawn for a chart or map at the group where a reader stands, and keeps it
 * in one table for each data source. Instances are keyed by the text of the group values around
 * them, grids by the level and the first reading position of their group. Keeping the first
 * drawing of a data source registers the store as its dependent, so that later hints refresh or
 * remove its entries. Customized instances outlive their data source: they wait with a copy of its
 * parameters until GetInstance meets an equal one. Grids are filled on demand, or ahead of time by
 * FeedFooterAnalysisObjects.
 */
#include "charts/values/drawings.h"

#include <charconv>

#include "charts/maps/map_instance.h"
#include "engine/totals/bytes_index.h"
#include "engine/totals/subtotal_handle.h"
#include "engine/totals/value_grid_fill.h"
#include "report/bands/areas.h"
#include "report/bands/section.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"
#include "report/fields/formula_field.h"
#include "report/hints.h"
#include "report/sources/data_source_base.h"
#include "report/sources/data_source_manager.h"
#include "report/sources/record_reader.h"
#include "values/literal.h"

namespace vr {
namespace {

constexpr uint32_t kNoCustomOrder = 200;  // Stored keys have it.

// Numbers have two decimals, unless they are whole by their type. The text is saved, so it is the same in
// every language.
std::string keyTextOf(FieldType type, const void* value) {
  // A null value gives the same key text as an empty string.
  if (!value) return {};
  if (IsStringOrMemoType(type)) return std::string(valueText(value));
  // Room enough for the largest double, which has 309 digits before the point, with a sign, the
  // point and two decimals.
  char text[400];
  if (IsNumericType(type)) {
    // A Number of 12.5 becomes "12.50", and so does 12.504; a whole type with 12 gives "12".
    const int decimals = type == FieldType::Number || type == FieldType::Currency ? 2 : 0;
    const double number = DSDataValue::ToDouble(type, value) / kNumberScale;
    return {text, std::to_chars(text, std::end(text), number, std::chars_format::fixed, decimals).ptr};
  }
  return FLValue::WriteFormulaLiteral(type, value, FLLiteralStyle::Generated);
}

// Goes through the groups from the outermost to the one the object stands in. An object at level
// 0, or without a level, gets no groups, so its key is the object alone and each data source has
// one instance of it.
ErrorCode describeGroups(DSRecordReader& reader, DSObjectInstanceKey& key) {
  const uint16_t level = key.object->GetPlacementLevel().value_or(0);
  for (uint16_t i = 0; i < level; ++i) {
    const RDGroupOptions& options = reader.GetReportDefinition().GetGroupAreaPair(i)->GetGroupOptions();
    Ref<DSDataValue> value;
    const void* bytes = nullptr;
    if (RDFieldDefinition* order = options.GetSpecifiedOrderFormula();
        order && options.HasCustomGroupOrder()) {
      if (auto e = reader.GetValue(*order, RecordSlot::Current, value)) return e;
      if (auto e = value ? value->GetValuePtr(bytes) : ErrorCode()) return e;
      if (bytes)
        key.groupNumbers.push_back(
            uint32_t(int32_t(DSDataValue::ToDouble(order->GetValueType(), bytes) / kNumberScale)));
    } else {
      key.groupNumbers.push_back(kNoCustomOrder);
    }
    // Cleared so that a group whose value is null does not take the bytes of the order formula
    // above, which may be of another type.
    bytes = nullptr;
    RDFieldDefinition* field = options.GetConditionField();
    if (auto e = field ? reader.GetValue(*field, RecordSlot::Current, value) : ErrorCode()) return e;
    if (auto e = field && value ? value->GetValuePtr(bytes) : ErrorCode()) return e;
    key.groupValues.push_back(field ? keyTextOf(field->GetValueType(), bytes) : std::string());
  }
  return 0;
}

// The variables as they were when the group around the reader's record began. Null if pages have not noted
// them.
ErrorCode findVariablesAtStart(DSRecordReader& reader, uint16_t level, Ref<FLVariableValueSet>& variables) {
  GroupPlace group;
  const uint32_t record = reader.GetRecordNumber();
  // Level 0 has no group to look around in, so it is asked with record 0, whatever the reader's
  // place.
  if (auto e = reader.GetDataSource()->LocateGroupOfRecord(level, level ? record : 0, group)) return e;
  const GroupStart* start = reader.FindGroupStart(level, group.firstRecord);
  // At the group's first record the variables still stand as the group begins, so they can be
  // noted now. From a later record they have moved on, and the result stays null.
  if (!start && record == group.firstRecord) {
    if (auto e = reader.NoteGroupStart(level)) return e;
    start = reader.FindGroupStart(level, group.firstRecord);
  }
  variables = start ? start->variables : nullptr;
  return 0;
}

// A grid without noted variables never matches, so GetGrid fills it anew as soon as the variables
// are known.
bool startsWith(const DSAnalysisGrid& grid, const FLVariableValueSet& variables) {
  return grid.variablesAtStart && grid.variablesAtStart->HasSameValues(variables);
}

size_t combined(size_t hash, size_t more) {
  return hashOfBytes({reinterpret_cast<const char*>(&more), sizeof more}, hash);
}

}  // namespace

size_t DSObjectInstanceKey::Hash::operator()(const DSObjectInstanceKey& key) const {
  size_t hash = combined(0, size_t(key.object));
  for (const uint32_t number : key.groupNumbers) hash = combined(hash, number);
  for (const std::string& value : key.groupValues) hash = hashOfBytes(value, hash);
  return hash;
}

size_t DSGridKey::Hash::operator()(const DSGridKey& key) const {
  // The level takes the upper 32 bits and the position the lower, so they do not overlap: level 1
  // at position 7 gives 4294967303.
  return combined(size_t(key.object), uint64_t(key.level) << 32 | key.position);
}

// ---- What belongs to data sources

template <class Key, class Drawing>
DrawingsBySource<Key, Drawing>::~DrawingsBySource() {
  // Data sources that live longer than the store must not call it afterwards.
  for (auto& [source, of] : sources_) of.source.RemoveDependent(this);
}

template <class Key, class Drawing>
auto DrawingsBySource<Key, Drawing>::find(const DSDataSourceBase& source) -> OfSource* {
  const auto found = sources_.find(&source);
  return found == sources_.end() ? nullptr : &found->second;
}

template <class Key, class Drawing>
Ref<Drawing> DrawingsBySource<Key, Drawing>::findDrawing(const DSDataSourceBase& source, const Key& key) {
  OfSource* of = find(source);
  if (!of) return nullptr;
  const auto found = of->drawings.find(key);
  return found == of->drawings.end() ? nullptr : found->second;
}

template <class Key, class Drawing>
void DrawingsBySource<Key, Drawing>::keep(DSDataSourceBase& source, const Key& key, Ref<Drawing> drawing) {
  // An entry in `sources_` goes with one registration at that data source: made here with the
  // first drawing, ended in OnDependencyChanged or the destructor. Later drawings only join the
  // entry, and one with an equal key replaces the old.
  const auto [of, isNew] = sources_.try_emplace(&source, OfSource{source});
  if (isNew) source.AddDependent(this);
  of->second.drawings[key] = std::move(drawing);
}

template <class Key, class Drawing>
void DrawingsBySource<Key, Drawing>::Discard(const RDReportObject& object) {
  for (auto& [source, of] : sources_)
    std::erase_if(of.drawings, [&](auto& entry) { return entry.first.object == &object; });
}

template <class Key, class Drawing>
void DrawingsBySource<Key, Drawing>::OnDependencyChanged(QMObject* changed, int32_t hint, intptr_t) {
  auto& source = static_cast<DSDataSourceBase&>(*changed);
  OfSource* of = find(source);
  if (!of) return;
  // Which Refresh runs depends on the store: instances stay and only lose their cache, while grids
  // are dropped and filled again when next asked for.
  if (hint == HintStale) Refresh(source);
  if (hint != HintDeleted) return;
  // Must come before the entry is erased, as it takes the drawings and the parameters from it.
  onSourceEnded(*of);
  source.RemoveDependent(this);
  sources_.erase(&source);
}

// The template bodies stand in this file, so other files can link only against the kinds made
// here. A new pair of key and drawing needs its own line.
template class DrawingsBySource<DSObjectInstanceKey, DSObjectInstance>;
template class DrawingsBySource<DSGridKey, DSAnalysisGrid>;

// ---- Instances

ErrorCode DSObjectInstanceManager::GetInstance(DSRecordReader& reader, RDAnalysisObject& object,
                                               Ref<DSObjectInstance>& instance) {
  instance = nullptr;
  DSDataSourceBase* shown = reader.GetDataSource();
  const DrawingKind* kind = findDrawingKind(object);
  // Without a data source or a kind of drawing for the object, the result is null and no error.
  if (!shown || !kind) return 0;
  DSDataSourceBase& source = *shown->GetEffectiveSource();
  DSObjectInstanceKey key{&object};
  if (auto e = describeGroups(reader, key)) return e;
  // Has to come before anything is kept for this data source: once there is an entry, adoptWaiting
  // returns at once, and a fresh instance would stand in place of the one somebody has changed.
  adoptWaiting(source);
  instance = findDrawing(source, key);
  if (!instance) {
    instance = kind->make(object);
    instance->ShareCache(cache_);
    keep(source, key, instance);
  }
  // A group may have become one of the others of a top N since, which have a name of their own.
  instance->groupValues.resize(key.groupValues.size());
  // The names are asked for on each call, also for an instance that was found. Index 0 takes the
  // name from level 1.
  for (size_t level = 0; level < key.groupValues.size(); ++level) {
    GroupPath path;
    shown->GetGroupPathOfRecord(uint16_t(level + 1), reader.GetRecordNumber(), path,
                                &instance->groupValues[level]);
  }
  return 0;
}

void DSObjectInstanceManager::Discard(const RDReportObject& object) {
  DrawingsBySource::Discard(object);
  // Waiting instances have the object in their keys too. Left here, they would return with the
  // next equal data source.
  for (Waiting& waiting : waiting_)
    std::erase_if(waiting.instances, [&](auto& entry) { return entry.first.object == &object; });
}

// Only the caches go. The instances stay, and with them what somebody has changed.
void DSObjectInstanceManager::Refresh(const RDReportObject& object) {
  for (auto& [source, of] : sources_)
    for (auto& [key, instance] : of.drawings)
      if (key.object == &object) instance->ClearCache();
}

void DSObjectInstanceManager::Refresh(const DSDataSourceBase& source) {
  if (OfSource* of = find(source))
    for (auto& [key, instance] : of->drawings) instance->ClearCache();
}

void DSObjectInstanceManager::ApplyToOwnStyles(const RDMapObject& map, const RDMapStyle& style) {
  for (auto& [source, of] : sources_)
    for (auto& [key, instance] : of.drawings)
      if (key.object == &map) static_cast<DSMapInstance&>(*instance).ApplyToOwnStyle(style);
}

void DSObjectInstanceManager::onSourceEnded(OfSource& of) {
  Waiting waiting;
  // An instance that nobody has changed can be made again from its object, so only customized ones
  // wait. When none are left, or the document is closing, nothing is kept.
  for (auto& [key, instance] : of.drawings)
    if (instance->customized) waiting.instances.emplace_back(key, instance);
  if (waiting.instances.empty() || document_.IsClosing()) return;
  // The data source is ending, so the waiting set needs parameters of its own to compare with
  // later.
  waiting.parameters = std::make_unique<DSDataSourceParameters>(of.source.GetParameters());
  waiting_.push_back(std::move(waiting));
}

void DSObjectInstanceManager::adoptWaiting(DSDataSourceBase& source) {
  // A data source that has an entry already takes nothing over, so its present drawings are not
  // replaced.
  if (waiting_.empty() || find(source)) return;
  const auto own = std::ranges::find_if(
      waiting_, [&](const Waiting& waiting) { return waiting.parameters->IsEqual(&source.GetParameters()); });
  if (own == waiting_.end()) return;
  for (auto& [key, instance] : own->instances) keep(source, key, std::move(instance));
  // Erased only after its instances have moved to the data source. A set is handed over once; a
  // second data source with equal parameters does not get it.
  waiting_.erase(own);
}

void DSObjectInstanceManager::adoptAllWaiting() {
  const DSDataSourceManager& sources = *document_.GetDataSourceManager();
  for (int32_t i = 0; DSDataSourceBase* source = sources.GetDataSourceAt(i); ++i)
    adoptWaiting(*source->GetEffectiveSource());
}

void DSObjectInstanceManager::add(DSDataSourceBase& source, const DSObjectInstanceKey& key,
                                  Ref<DSObjectInstance> instance) {
  // Marks it as changed by somebody, so that onSourceEnded keeps it when its data source ends.
  instance->customized = true;
  instance->ShareCache(cache_);
  keep(source, key, std::move(instance));
}

// ---- Grids

ErrorCode DSGridManager::GetGrid(DSRecordReader& reader, const RDAnalysisObject& object,
                                 Ref<DSAnalysisGrid>& grid) {
  grid = nullptr;
  DSDataSourceBase* shown = reader.GetDataSource();
  const std::optional<uint16_t> level = object.GetPlacementLevel();
  if (!shown || !level) return 0;
  const DataSourceHold held(shown);
  DSGridKey key{&object, *level, 0};
  // The group's first reading position completes the key. At level 0 the group is sought with
  // record 0, so each record of the report leads to the same grid. Without records the position
  // stays 0, and only an object with cube data goes on.
  if (!reader.HasNoRecords()) {
    SubtotalHandle group;
    if (auto e = shown->GetGroupOfRecord(*level, *level ? reader.GetRecordNumber() : 0, group); e || !group)
      return e;
    key.position = group->GetFirstReadingPosition();
  } else if (!object.HasData(ValueGridKind::Olap)) {  // Values of a cube need no records.
    return 0;
  }

  // A drill-down shows groups of the data source that has the records. Only what is evaluated while printing
  // begins anew with it, and follows what other sections have counted.
  const RDValueGridDefinitionBase* data = object.GetValueGridDefinition();
  // True for values evaluated while printing. They depend on where the running variables stood, so
  // only they need the variables at the start of the group.
  const bool isPrinted = data && !data->GathersDataWhileReading();
  Ref<FLVariableValueSet> variables;
  if (isPrinted && !reader.HasNoRecords())
    if (auto e = findVariablesAtStart(reader, *level, variables)) return e;
  // Other grids are kept under the data source that GetSelf gives, so a drill-down finds what was
  // filled there before.
  DSDataSourceBase& source = isPrinted ? *shown : *shown->GetSelf();
  grid = findDrawing(source, key);
  // A kept grid serves if nothing is known of the variables or they are the same. If a running
  // total stood at 0 when it was filled and the group now begins at 10, it is filled again, and
  // keep replaces it under the same key.
  if (grid && (!variables || startsWith(*grid, *variables))) return 0;
  grid = nullptr;
  const auto filled = makeRef<DSAnalysisGrid>(object);
  filled->variablesAtStart = std::move(variables);
  if (auto e = FillValueGrid(reader, *filled)) {
    // A cancel is no failure for the caller: the data source is told, the error is cleared, and
    // the grid stays null. Nothing is kept, so the next call tries to fill it again.
    if (!QMIsUserCancelled(e)) return e;
    shown->OnValuesRefused();
    QMClearError();
    return 0;
  }
  // An empty grid is not kept either; the caller sees null.
  if (!filled->GetSeriesCount() || !filled->GetGroupCount()) return 0;
  keep(source, key, filled);
  grid = filled;
  return 0;
}

void DSGridManager::DiscardOfGrid(const RDReportObject& shown) {
  for (auto& [source, of] : sources_)
    std::erase_if(of.drawings, [&](auto& entry) {
      const RDValueGridDefinitionBase* data = entry.first.object->GetValueGridDefinition();
      // An object without a grid definition shows no grid, so its numbers stay.
      return data && data->GetShownGrid() == &shown;
    });
}

// Drops the drawings of a data source, also those of its drill-downs.
void DSGridManager::Refresh(const DSDataSourceBase& source) {
  // Only the drawings go. The entry stays, since the store is still registered with that data
  // source.
  for (auto& [shown, of] : sources_)
    if (shown == &source || of.source.GetSelf() == &source) of.drawings.clear();
}

ErrorCode FeedFooterAnalysisObjects(DSRecordReader& reader, const RDAreaPair& pair) {
  bool isNoted = false;
  for (const auto& section : pair.GetFooterArea().GetSections())
    for (const auto& object : section->GetObjects()) {
      // Objects that can be formatted in their section need no numbers ahead of time.
      if ((!object->IsChartObject() && !object->IsMapObject()) || object->CanFormatInSection()) continue;
      // Noted once, and only if some object needs it. It must precede GetGrid, which looks for
      // these variables to fill the grid and to tell later whether it still fits.
      if (!std::exchange(isNoted, true))
        if (auto e = reader.NoteGroupStart(uint16_t(pair.GetGroupNumber()))) return e;
      DSDataSourceBase* source = reader.GetDataSource();
      DSDataSourceManager* sources = source ? source->GetDataSourceManager() : nullptr;
      Ref<DSAnalysisGrid> grid;
      // The grid itself is not used here. GetGrid leaves it in the store, where a later call for
      // the same group finds it.
      if (sources)
        if (auto e = static_cast<DSGridManager&>(sources->GetGridManager())
                         .GetGrid(reader, static_cast<const RDAnalysisObject&>(*object), grid))
          return e;
    }
  return 0;
}

// Report numbers count from 1, so 0 stands for a report without a data source manager.
uint64_t GetReportNumber(const RDReportDocument& report) {
  DSDataSourceManager* sources = report.GetDataSourceManager();
  return sources
             ? static_cast<DSObjectInstanceManager&>(sources->GetObjectInstanceManager()).GetReportNumber()
             : 0;
}

// ---- For the data source manager

std::unique_ptr<DrawingStore> createObjectInstanceManager(RDReportDocument& document) {
  // GetReportNumber casts the store back to this class, so no other may be made here.
  return std::make_unique<DSObjectInstanceManager>(document);
}
std::unique_ptr<DrawingStore> createGridManager(RDReportDocument& document) {
  // FeedFooterAnalysisObjects relies on this class in the same way.
  return std::make_unique<DSGridManager>(document);
}

}  // namespace vr
