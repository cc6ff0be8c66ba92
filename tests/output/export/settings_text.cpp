/*
 * Turns export options into one short text of the settings that differ from those of new options,
 * so that a test can compare a whole set of options as a string. One function lists the settings
 * as pairs of name and text in a fixed order. The other builds that list twice, for the given
 * options and for default ones, and joins the pairs that differ.
 */
#include "output/export/settings_text.h"

#include <sstream>

using namespace vr;

namespace {

// The stream writes a flag as 1 or 0 and a whole number without decimals: 60 becomes "60", where
// std::to_string would give "60.000000" for a double.
std::string textOf(double number) {
  std::ostringstream text;
  text << number;
  return text.str();
}

// Every setting with its name, but for types and library names.
std::vector<std::pair<const char*, std::string>> settingsOf(const ExportOptions& o) {
  // The three values of a page range share one entry, so a change to one of them prints all three,
  // as in "pdf=0,2,5".
  return {
      {"numbers", textOf(o.useReportNumberFormat)},
      {"dates", textOf(o.useReportDateFormat)},
      {"quote", o.charStringDelimiter},
      {"separator", o.charFieldDelimiter},
      {"names", textOf(o.valuesHaveColumnNames)},
      {"lines", textOf(o.numberOfLinesPerPage)},
      {"headings", textOf(o.tabHasColumnHeadings)},
      {"functions", textOf(o.excelUseWorksheetFunctions)},
      {"constant", textOf(o.excelUseConstantColumnWidth)},
      {"width", textOf(o.excelConstantColumnWidth)},
      {"tabular", textOf(o.excelUseTabularFormat)},
      {"area", textOf(o.excelAreaType)},
      {"group", textOf(o.excelAreaGroupNumber)},
      {"source", o.odbcDataSourceName},
      {"user", o.odbcDataSourceUserID},
      {"password", o.odbcDataSourcePassword},
      {"table", o.odbcExportTableName},
      {"html", o.htmlFileName},
      {"separated", textOf(o.htmlEnableSeparatedPages)},
      {"navigator", textOf(o.htmlHasPageNavigator)},
      {"pdf", textOf(o.pdf.allPages) + "," + textOf(o.pdf.firstPage) + "," + textOf(o.pdf.lastPage)},
      {"rtf", textOf(o.rtf.allPages) + "," + textOf(o.rtf.firstPage) + "," + textOf(o.rtf.lastPage)},
      {"xml", o.xmlFileName},
      {"files", textOf(o.xmlAllowMultipleFiles)},
      {"disk", o.diskFileName},
      {"program", o.applicationFileName},
      {"to", o.mailToList},
      {"cc", o.mailCcList},
      {"bcc", o.mailBccList},
      {"subject", o.mailSubject},
      {"message", o.mailMessage},
      {"profile", o.exchangeProfile},
      {"key", o.exchangePassword},
      {"folder", o.exchangeFolderPath},
      {"kind", textOf(o.exchangeDestinationType)},
      {"database", o.lotusDominoDatabaseName},
      {"form", o.lotusDominoFormName},
      {"comments", o.lotusDominoComments},
  };
}

}  // namespace

std::string changesIn(const ExportOptions& options) {
  // The empty braces make default options, so the usual values are never repeated here. Both lists
  // come from the same function, so an index means the same setting in both.
  const auto settings = settingsOf(options), usual = settingsOf({});
  std::string changes;
  for (size_t i = 0; i < settings.size(); ++i)
    if (settings[i] != usual[i])
      changes += (changes.empty() ? "" : " ") + (settings[i].first + ("=" + settings[i].second));
  return changes;
}
