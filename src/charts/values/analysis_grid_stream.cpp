// A table of values, in which each series is a row and each group a column. That of a chart begins with a row
// and a column of names. A map has lists of them before it.
//
//   charts   104 105
//   maps     102 { groups: count 4, names   series: count 4, names } 103
//   both     100 { rows, columns }   108 { for each value: whether there is one, [type, length 2, bytes] }
//
// Numbers are doubles, lowest byte first.
#include <variant>

#include "charts/data/analysis_object.h"
#include "charts/values/analysis_grid.h"
#include "platform/base/text.h"
#include "report/sources/source_records.h"

namespace vr {
namespace {

// The same tags serve SaveTSLV and ReadFromStream. The first tag, 102 or 104, is what tells a map
// from a chart when reading.
constexpr uint16_t kMapNamesTag = 102, kMapNamesEnd = 103, kChartBegin = 104, kChartBegun = 105,
                   kGridSizeTag = 100, kGridValuesTag = 108;

using GridValue = std::variant<std::monostate, double, std::string>;

ErrorCode saveValue(QMTSLVStream& stream, const GridValue& value) {
  const auto* number = std::get_if<double>(&value);
  const auto* text = std::get_if<std::string>(&value);
  if (auto e = stream.WriteShort(number || text)) return e;
  if (!number && !text) return 0;
  // The length is stored in 16 bits, so a text is cut after 65535 bytes. A number is written as
  // its eight bytes in memory.
  const std::string_view bytes =
      text ? std::string_view(*text).substr(0, UINT16_MAX)
           : std::string_view(reinterpret_cast<const char*>(number), sizeof *number);
  if (auto e = stream.WriteBool(int(text ? FieldType::String : FieldType::Number))) return e;
  if (auto e = stream.WriteWord(uint16_t(bytes.size()))) return e;
  return stream.WriteBytes(bytes.data(), bytes.size());
}

// Reads what saveValue wrote. An absent value has nothing behind its flag, so reading ends there
// with an empty value. A type other than text or number, or a number that is not eight bytes long,
// also gives an empty value, but its bytes are consumed first, so the next value is read from the
// right place.
ErrorCode loadValue(QMTSLVStream& stream, GridValue& value) {
  value = {};
  int16_t present;
  uint16_t type, length;
  if (auto e = stream.ReadShort(present); e || !present) return e;
  if (auto e = stream.ReadCompactWord(type)) return e;
  if (auto e = stream.ReadWord(length)) return e;
  std::string bytes(length, 0);
  if (auto e = stream.ReadBytes(bytes.data(), length)) return e;
  // Going through c_str ends the text at its first zero byte.
  if (FieldType(type) == FieldType::String)
    value = repairText(bytes.c_str());
  else if (FieldType(type) == FieldType::Number && length == sizeof(double))
    value = valueAs<double>(bytes.data());
  return 0;
}

struct GridSize {
  uint16_t rows = 0, columns = 0;
};
constexpr Step<GridSize> kGridSizeSteps[] = {
    field<&GridSize::rows>(As::Word),
    field<&GridSize::columns>(As::Word),
};
constexpr RecordForm<GridSize> kGridSizeForm{kGridSizeTag, kSourceRecordVersion, 1, kGridSizeSteps};

}  // namespace

// Strictly less, because a chart's table has one more row and column for the names: 65534 groups
// make 65535 columns, which fits in 16 bits, but 65535 would wrap to 0. Check this before
// SaveTSLV, which narrows the counts without asking.
bool DSAnalysisGrid::IsStorable() const {
  return GetGroupCount() < UINT16_MAX && GetSeriesCount() < UINT16_MAX;
}

// `names` is 1 where the first row and column have them.
ErrorCode DSAnalysisGrid::saveValues(QMTSLVStream& stream, size_t names) const {
  // With 3 groups and 2 series a chart stores 3 rows by 4 columns, a map 2 by 3.
  GridSize size{uint16_t(GetSeriesCount() + names), uint16_t(GetGroupCount() + names)};
  if (auto e = writeRecord(stream, size, kGridSizeForm)) return e;
  if (auto e = stream.BeginRecord(kGridValuesTag, kSourceRecordVersion, 4)) return e;
  for (size_t row = 0; row < size.rows; ++row)
    for (size_t column = 0; column < size.columns; ++column) {
      GridValue value;
      // Rows are series and columns are groups, so the indexes swap for GetValue. In a chart, row
      // 2 and column 3 hold series 1 of group 2, row 0 has group names, column 0 has series names,
      // and the corner stays empty. With `names` 0 each cell is a value.
      if (row >= names && column >= names) {
        if (const auto number = GetValue(column - names, row - names)) value = *number;
      } else if (row || column) {
        value = row ? GetSeriesName(row - 1) : GetGroupName(column - 1);
      }
      if (auto e = saveValue(stream, value)) return e;
    }
  return stream.EndRecord();
}

ErrorCode DSAnalysisGrid::loadValues(QMTSLVStream& stream, size_t names) {
  GridSize size;
  uint16_t version = kSourceRecordVersion;
  uint32_t length;
  if (auto e = readRecord(stream, size, kGridSizeForm, QMTSLVStream::kEndOfContents)) return e;
  if (auto e = stream.FindRecord(kGridValuesTag, version, QMTSLVStream::kEndOfContents, length)) return e;
  // A map's names were read before its table, so a table with more rows or columns than names is
  // refused: AddNumber needs a group and a series that exist. A chart gets its names from the
  // table itself.
  if (!names && (size.rows > GetSeriesCount() || size.columns > GetGroupCount()))
    return QMSetError(error::notSupported);
  for (size_t row = 0; row < size.rows; ++row)
    for (size_t column = 0; column < size.columns; ++column) {
      GridValue value;
      if (auto e = loadValue(stream, value)) return e;
      const auto* text = std::get_if<std::string>(&value);
      // Row 0 comes first and each row begins with its name, so a chart's groups and series exist
      // before their numbers arrive. Names are appended even if empty or repeated, since column 3
      // must stay group 2. A number in the corner is ignored, as its indexes would wrap below 0.
      if (row < names && column >= names)
        AddGroup(text ? *text : "");
      else if (column < names && row >= names)
        AddSeries(text ? *text : "");
      else if (const auto* number = std::get_if<double>(&value); number && row >= names)
        AddNumber(column - names, row - names, *number);
    }
  return stream.EndReadRecord();
}

ErrorCode DSAnalysisGrid::SaveTSLV(QMTSLVStream& stream) const {
  if (!GetObject().IsMapObject()) {
    for (const uint16_t tag : {kChartBegin, kChartBegun})
      if (auto e = writeMark(stream, tag)) return e;
    return saveValues(stream, 1);
  }
  if (auto e = stream.BeginRecord(kMapNamesTag, kSourceRecordVersion, 4)) return e;
  // Groups go before series; ReadFromStream fills its lists in the same order.
  for (const Names* list : {&groups_, &series_}) {
    if (auto e = stream.WriteDWord(uint32_t(list->names.size()))) return e;
    for (const std::string& name : list->names)
      if (auto e = stream.WriteStringInCharset(name)) return e;
  }
  if (auto e = stream.EndRecord()) return e;
  if (auto e = writeMark(stream, kMapNamesEnd)) return e;
  return saveValues(stream, 0);
}

// The new grid has no object yet, so call SetObject before GetObject, which SaveTSLV also uses.
// `grid` is set only once all has been read; on an error the caller's stays as it was.
ErrorCode DSAnalysisGrid::ReadFromStream(QMTSLVStream& stream, Ref<DSAnalysisGrid>& grid) {
  const auto read = Ref<DSAnalysisGrid>::adopt(new DSAnalysisGrid);
  uint16_t tag, version;
  uint32_t length;
  if (auto e = stream.ReadRecordHeader(tag, version, length)) return e;
  if (tag != kMapNamesTag && tag != kChartBegin) return QMSetError(error::notSupported);
  const bool isMap = tag == kMapNamesTag;
  for (Names* list : {&read->groups_, &read->series_}) {
    uint32_t count = 0;
    // A chart has no lists here: the count stays 0, and both are filled by loadValues.
    if (auto e = isMap ? stream.ReadDWord(count) : ErrorCode()) return e;
    for (std::string name; count; --count) {
      if (auto e = stream.ReadString(name)) return e;
      list->Append(name);
    }
  }
  if (auto e = stream.EndReadRecord()) return e;
  if (auto e = readMark(stream, isMap ? kMapNamesEnd : kChartBegun, QMTSLVStream::kEndOfContents)) return e;
  if (auto e = read->loadValues(stream, isMap ? 0 : 1)) return e;
  grid = read;
  return 0;
}

}  // namespace vr
