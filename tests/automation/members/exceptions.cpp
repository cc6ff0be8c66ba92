#include "exceptions.h"

#include <algorithm>

namespace vr {
namespace {

constexpr std::string_view kOfSession[] = {
    " IPrintingStatus.",                             // How far the last reading came.
    ".UseCount",                                     // Also what was read has uses.
    " IParameterFieldDefinition.NeedsCurrentValue",  // So do formulas that became faulty.
    " IDatabaseTable.DecriptiveName",                // The driver of the tests is known to them alone.
    " IExportOptions.", " IPageEngine.", " IReport.DisplayProgressDialog",
    " IReport.EnableGeneratingDataForHiddenObject", " IReport.EnableParameterPrompting",
    " IReport.FieldMappingType", " IReport.FormulaSyntax",
    " IReport.PerformGroupingOnServer",  // The server decides anew.
    " IReport.SQLQueryString",           // It is made anew.
    // They wait until the groups have an order, or a tree.
    " IArea.DiscardOtherGroups", " IArea.EnableHierarchicalGroupSorting", " IArea.NumberOfTopOrBottomNGroups",
    " IParameterFieldDefinition.EnableNullValue",  // Only those of stored procedures keep it.
    " ICrossTabObject.KeepTogether",               // A report that is opened never keeps its grids together.
    " IOlapGridObject.KeepTogether",
    " IGraphObject.SliceDetachment",  // Only pies keep it,
    " IGraphObject.ViewingAngle",     // and only charts with depth this.
};

constexpr std::string_view kTakenOtherwise[] = {
    // Nobody can read these.
    " IExportOptions.ExchangePassword", " IExportOptions.ODBCDataSourcePassword",
    // These need a summary to sort by, a date, a text, or a server that can.
    " IArea.TopOrBottomNGroupSortOrder", " ICrossTabGroup.Condition", " IParameterFieldDefinition.EditMask",
    " IReport.PerformGroupingOnServer",
    // The series axis of the chart has no numbers.
    " IGraphObject.MaxSeriesAxisValue", " IGraphObject.MinSeriesAxisValue",
    " IGraphObject.SeriesAxisDivisionMethod", " IGraphObject.SeriesAxisDivisionNumber",
    " IGraphObject.SeriesAxisNumberFormat",
    " IGraphObject.LegendPosition",  // Only who moves the legend gives it a place of its own.
    // The lowest number stands for the printer's own margin.
    " IReport.LeftMargin", " IReport.RightMargin", " IReport.TopMargin", " IReport.BottomMargin",
    " IDatabaseTable.Location",  // loses blanks at its ends
    // Values that are too large or too small become the nearest that is possible.
    " IFieldObject.DecimalPlaces", " IFieldObject.Width", " ITextObject.Width", " ISection.Height",
    ".SummaryOperationParameter",  // 16 bits without a sign
    " ITextObject.HorAlignment",   // The default one is left.
    "Report.SummaryFields.",       // Formulas have a summary of their own, which they leave when it changes.
};

constexpr std::string_view kKeepNone[] = {
    // They take arrays, pictures or lists of values,
    "IArea.SpecifiedGroups",
    "ICrossTabGroup.SpecifiedGroups",
    "IGraphObject.SpecifiedGroups",
    "IVROleObject.FormattedPicture",
    "IParameterValueInfo.ParameterValues",
    // and this the path of a dictionary, on which the report is not based.
    "IDatabase.DictionaryLocation",
    // Clients only read these.
    "IFieldMappingData.FieldName",
    "IFieldMappingData.TableName",
    "IFieldMappingData.ValueType",
    // No group shows a summary to sort by, and the series axis of the chart has no numbers.
    "IArea.TopOrBottomNSortField",
    "IGraphObject.MaxSeriesAxisValue",
    "IGraphObject.MinSeriesAxisValue",
    "IGraphObject.SeriesAxisDivisionMethod",
    "IGraphObject.SeriesAxisDivisionNumber",
    "IGraphObject.SeriesAxisNumberFormat",
    // Nobody can read these.
    "IExportOptions.ExchangePassword",
    "IExportOptions.ODBCDataSourcePassword",
    // No parameter is a text, the server cannot group, and none of the walk's texts is a query.
    "IParameterFieldDefinition.EditMask",
    "IReport.PerformGroupingOnServer",
    "IReport.SQLQueryString",
    // The language of the tests has one calendar.
    "IFieldObject.DateCalendarType",
};

bool contains(const auto& exceptions, std::string_view property) {
  return std::ranges::any_of(exceptions, [&](auto one) { return property.find(one) != property.npos; });
}

}  // namespace

bool isOfSession(std::string_view property) {
  return contains(kOfSession, property);
}
bool takesOtherwise(std::string_view property) {
  return contains(kTakenOtherwise, property);
}
bool keepsNone(std::string_view member) {
  return std::ranges::count(kKeepNone, member) > 0;
}

}  // namespace vr
