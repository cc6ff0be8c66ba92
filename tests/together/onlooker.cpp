#include "onlooker.h"

#include <regex>

#include "automation/pages/view_text.h"
#include "automation/pages/viewer_request.h"
#include "client/ExportOptions.h"
#include "client/Page.h"
#include "client/PageEngine.h"
#include "client/PageGenerator.h"
#include "client/Pages.h"
#include "client/ParameterValue.h"
#include "client/ParameterValueInfo.h"
#include "client/ParameterValueInfos.h"
#include "client/ParameterValues.h"
#include "output/content/view_names_api.h"
#include "platform/com/safe_array.h"
#include "support/byte_array.h"
#include "support/exported_file.h"
#include "support/folder.h"
#include "support/hosted_report.h"
#include "support/test_report.h"

namespace vr {
namespace onlooker {

using namespace client;

void appendSheet(const PageContent& page, const PageSheet& sheet, std::string& all) {
  const auto number = [&](int64_t n) {
    all += " " + std::to_string(n);
  };
  const auto place = [&](const Rect& r) {
    for (const int32_t n : {r.left, r.top, r.right, r.bottom}) number(n);
  };
  for (const std::vector<DrawnShape>* shapes : {&sheet.boxes, &sheet.lines})
    for (const DrawnShape& shape : *shapes) {
      all += "\nshape";
      place(shape.rect);
    }
  for (const PageSection& section : sheet.sections) {
    all += "\nsection";
    place(section.rect);
    number(uint32_t(section.background));
    for (const PageObject& object : section.objects) {
      all += "\n  object";  // New objects take free numbers in their names.
      place(object.rect);
      if (object.border >= 0) {
        const auto& border = page.borders[size_t(object.border)];
        number(uint32_t(border.background));
      }
      for (const PageLine& line : object.lines)
        for (const PageText& text : line.texts) {
          const PageFont& font = page.fonts[text.font];
          all += " '" + text.text + "' " + font.face;
          for (const int64_t n : {int64_t(font.size), int64_t(font.weight), int64_t(uint32_t(font.colour))})
            number(n);
        }
      if (object.picture >= 0) {
        const std::vector<uint8_t>& drawing = *page.pictures[size_t(object.picture)];
        number(int64_t(
            std::hash<std::string_view>()({reinterpret_cast<const char*>(drawing.data()), drawing.size()})));
      }
      for (const PageSheet& inner : object.subreport) appendSheet(page, inner, all);
    }
  }
}

Value valuesOf(uint32_t answer) {
  if (!answer) return {};
  const auto infos = ParameterValueInfos::create();
  const auto info = ParameterValueInfo::create();
  const auto values = ParameterValues::create();
  const auto value = ParameterValue::create();
  value.setStartValue(int32_t(answer));
  values.Add(value);
  info.setParameterName(Onlooker::kParameter);
  info.setParameterValues(values);
  infos.Add(info);
  return Value(infos);
}

std::string contentOf(VRExportFormatType format, const std::string& path) {
  const std::string file = readFile(path);
  if (format == vrEFTPortableDocFormat)  // Each has a number of its own.
    return outputOf({"pdftotext", "-layout", path, "-"}) +
           std::regex_replace(file, std::regex("/ID ?\\[.*|/CreationDate.*"), "");
  return file.starts_with("PK") ? outputOf({"unzip", "-p", path, "-x", "docProps/*"}) : file;
}

}  // namespace onlooker

std::string lookOf(const PageContent& page) {
  std::string all = "\npage " + std::to_string(page.width);
  onlooker::appendSheet(page, page, all);
  return all;
}

VRExportFormatType anyFormat(Chance& chance) {
  constexpr VRExportFormatType kFormats[] = {
      vrEFTCommaSeparatedValues, vrEFTXML,         vrEFTRichText,         vrEFTHTML40,
      vrEFTPaginatedText,        vrEFTExcel80,     vrEFTExcel80Tabular,   vrEFTExactRichText,
      vrEFTRecordStyle,          vrEFTText,        vrEFTTabSeparatedText, vrEFTDataInterchange,
      vrEFTPortableDocFormat,    vrEFTLotus123WK3, vrEFTReportDefinition};
  return chance.any(kFormats);
}

std::string exported(const client::Report& report, VRExportFormatType format, Chance chance) {
  const TestFolder folder{"/dev/shm"};
  const client::ExportOptions options = report.ExportOptions();
  options.Reset();
  options.setFormatType(format);
  options.setDestinationType(vrEDTDiskFile);
  options.setDiskFileName(folder / "exported");
  for (const auto set :
       {&client::ExportOptions::setUseReportDateFormat, &client::ExportOptions::setUseReportNumberFormat,
        &client::ExportOptions::setExcelTabHasColumnHeadings,
        &client::ExportOptions::setExcelUseTabularFormat,
        &client::ExportOptions::setExcelUseWorksheetFunctions})
    (options.*set)(chance.oneIn(2));
  if (chance.oneIn(3)) {
    const int32_t first = 1 + int32_t(chance.below(3)), last = first + int32_t(chance.below(3));
    options.setPDFExportAllPages(false);
    options.setPDFFirstPageNumber(first);
    options.setPDFLastPageNumber(last);
    options.setRTFExportAllPages(false);
    options.setRTFFirstPageNumber(first);
    options.setRTFLastPageNumber(last);
  }
  report.Export(false);
  return onlooker::contentOf(format, folder / "exported");
}

Onlooker::Onlooker(const client::Report& report, uint32_t answer)
    : answer(answer), report_(report), source_(report.get(), onlooker::valuesOf(answer)) {}

Onlooker::Onlooker(const client::Report& report, const Onlooker& other) : Onlooker(report, 0) {
  view_ = other.view_;
  number_ = other.number_;
  page_ = other.page_;
}

client::PageGenerator Onlooker::pages() {
  source_.GetPage(view_, number_);  // The report takes this one's answer.
  const SAFEARRAYBOUND none{};
  Variant path = GroupPathArray(ViewFrom(view_.group).groupPath);
  if (path.vt == VT_EMPTY) {
    path.parray = SafeArrayCreate(VT_I4, 1, &none);
    path.vt = VT_ARRAY | VT_I4;
  }
  return report_.PageEngine().CreatePageGenerator(path);
}

std::string Onlooker::html(int32_t page) {
  return ::bytesOf(pages().Pages()[page].RenderHTML(true, vrFramePageStyle, vrToolbarRefreshButton, "",
                                                    vrUISafeArrayType));
}

std::string Onlooker::exportOpened(VRExportFormatType format) {
  const client::PageGenerator opened = pages();
  const client::ExportOptions options = report_.ExportOptions();
  options.Reset();
  options.setFormatType(format);
  const TestFolder folder{"/dev/shm"};
  writeFile(folder / "exported", ::bytesOf(opened.Export(vrUISafeArrayType)));
  return onlooker::contentOf(format, folder / "exported");
}

std::string Onlooker::open(const client::ReportViewName& view, int32_t page) {
  page_ = source_.GetPage(view, page);
  view_ = view;
  number_ = page;
  return lookOf(page_);
}

Onlooker::Look Onlooker::next(Chance& chance) const {
  const int32_t any = 1 + int32_t(chance.below(5));
  const auto see = [&](const client::ReportViewName& view, int32_t number) -> Look {
    return {"see page " + std::to_string(number), [=](Onlooker& of) {
              return of.open(view, number);
            }};
  };
  switch (chance.below(13)) {
    case 0:
      return {"count the pages", [](Onlooker& of) {
                return std::to_string(of.source_.GetLastPageNumber(of.view_));
              }};
    case 1:
      return {
          "see the groups", [](Onlooker& of) {
            std::string names;
            for (const TreeGroup& group : of.source_.GetGroupTree({.subreport = of.view_.subreport}).groups)
              if (group.path.size() == 1)  // A server that forms the groups leaves out those within others.
                names += pathText(group.path) + " " + group.name + "\n";
            return names;
          }};
    case 2: {
      const std::string id = "#" + std::to_string(chance.below(40));
      return {"find " + id, [id](Onlooker& of) {
                return std::to_string(of.source_.FindText(of.view_, id, 1));
              }};
    }
    case 3:
      return {"see page " + std::to_string(any) + " as HTML", [any](Onlooker& of) {
                return of.html(any);
              }};
    case 4:
    case 5: {
      const VRExportFormatType format = anyFormat(chance);
      return {"export as " + std::to_string(format), [format](Onlooker& of) {
                return of.exportOpened(format);
              }};
    }
    case 6:
    case 7:
    case 8: {
      std::vector<Point> places;
      for (const PageSection& section : page_.sections)
        for (const PageObject& object : section.objects)
          if (const Point at = object.rect.topLeft() + Point{10, 10};
              client::PageSource::MayOpenAt(view_, page_, at))
            places.push_back(at);
      if (places.empty()) break;
      const Point at = places[chance.below(places.size())];
      return {"open what stands at " + std::to_string(at.x) + ", " + std::to_string(at.y),
              [at, page = page_](Onlooker& of) {
                of.source_.GetPage(of.view_, of.number_);
                const auto opened = of.source_.GetViewAt(of.view_, page, at);
                return opened ? opened->title + of.open(opened->name, 1) : "nothing";
              }};
    }
    case 9: return see({}, any);
    case 10: return see(view_, number_ + 1);
    case 11:
      if (report_.ParameterFields().Count()) break;  // The user would be asked for their values.
      return {"refresh", [](Onlooker& of) {
                of.source_.Refresh();
                return of.open({}, 1);
              }};
  }
  return see(view_, any);
}

}  // namespace vr
