// The numbers behind one drawing of a chart or a map: a value for each series of each group.
//
// What the values of the first condition make are the groups. The summaries, or the values of the second
// condition, make the series. Both stand in the order in which they were added.
//
// analysis_grid.cpp has the bodies, analysis_grid_stream.cpp the stored forms of charts and of maps.
#pragma once
#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "formula/variables/value_set.h"
#include "framework/base/ref.h"
#include "values/field_type.h"

namespace vr {

class QMTSLVStream;
class RDAnalysisObject;

// Also called DSChartValueGrid and DSMapValueGrid. Whoever draws it keeps it by a Ref.
class DSAnalysisGrid : public QMRefObject {
 public:
  explicit DSAnalysisGrid(const RDAnalysisObject& object) : object_(&object) {}
  const RDAnalysisObject& GetObject() const { return *object_; }

  // ---- Groups and series. Blanks at the end of a name do not count.
  size_t GetGroupCount() const { return groups_.names.size(); }
  size_t GetSeriesCount() const { return series_.names.size(); }
  const std::string& GetGroupName(size_t group) const { return groups_.at(group); }
  const std::string& GetSeriesName(size_t series) const { return series_.at(series); }
  // AddGroup and AddSeries append a name even if it is there already.
  size_t AddGroup(std::string_view name) { return groups_.Append(name); }
  size_t AddSeries(std::string_view name) { return series_.Append(name); }
  std::optional<size_t> FindGroup(std::string_view name) const { return groups_.Find(name); }
  size_t FindOrAddGroup(std::string_view name) { return groups_.FindOrAppend(name); }
  size_t FindOrAddSeries(std::string_view name) { return series_.FindOrAppend(name); }

  // ---- Values
  std::optional<double> GetValue(size_t group, size_t series) const;  // none where there are no data
  // Adds the number to what stands there. The group and the series must exist.
  void AddNumber(size_t group, size_t series, double);
  // The same with a field's value. Null adds nothing; what is no number adds 0.
  void AddTyped(size_t group, size_t series, const void* bytes, FieldType);

  // For values that are evaluated while printing: the variables with which pages have begun the group. Null
  // where they have not told, and in what was loaded.
  Ref<FLVariableValueSet> variablesAtStart;

  // ---- Stored forms, without the key
  bool IsStorable() const;  // The counts of larger ones don't fit.
  ErrorCode SaveTSLV(QMTSLVStream&) const;
  // The object is found behind the values.
  static ErrorCode ReadFromStream(QMTSLVStream&, Ref<DSAnalysisGrid>&);
  void SetObject(const RDAnalysisObject& object) { object_ = &object; }

 private:
  DSAnalysisGrid() = default;
  ErrorCode saveValues(QMTSLVStream&, size_t names) const;
  ErrorCode loadValues(QMTSLVStream&, size_t names);
  struct Names {
    const std::string& at(size_t i) const {
      static const std::string kNone;
      return i < names.size() ? names[i] : kNone;
    }
    size_t Append(std::string_view name);
    std::optional<size_t> Find(std::string_view name) const;
    size_t FindOrAppend(std::string_view name);

    std::vector<std::string> names;
    std::unordered_map<std::string, size_t> places;  // of the first with each name
  };

  const RDAnalysisObject* object_ = nullptr;
  Names groups_, series_;
  std::vector<std::vector<std::optional<double>>> values_;  // By group, then series; rows may be shorter.
};

}  // namespace vr
