// A report as XML. Elements and their attributes are named in the design; one that is suppressed there is
// left out, but not what it holds:
//
//   <FormattedReport>
//     <FormattedArea>              for each time that an area comes
//       <FormattedSection>
//         <Amount>12.5</Amount>    values are plain: 12.5, 2026-01-31, 2026-01-31T08:30:00, 1
//         <Photo>...</Photo>       the name of a file beside this one, or a "data:" address
//         <Lines>...</Lines>       a subreport, whose element is within
//         <FormattedGrid>          the rows of a cross-tab, which begin with its headings
//           <Row><Cell>...</Cell></Row>
#include <algorithm>
#include <map>

#include "plugins/export/common/drawn_picture.h"
#include "plugins/export/common/grid_rows.h"
#include "plugins/export/common/new_files.h"
#include "plugins/export/common/plain_text.h"
#include "plugins/export/common/record_job.h"
#include "plugins/export/k7mxml/xml_dialog.h"
#include "plugins/export/k7mxml/xml_file.h"

namespace vr {
namespace {

// A picture format, told by how its bytes begin, with the ending for its file and the type that a
// "data:" address states.
struct PictureType {
  std::string_view firstBytes;
  const char *extension, *mimeType;
};
// A picture that begins with none of these is not written. TIFF stands here twice, once for each
// of its byte orders.
constexpr PictureType kPictureTypes[] = {
    {"\x89PNG", "png", "image/png"}, {"\xFF\xD8", "jpg", "image/jpeg"}, {"BM", "bmp", "image/bmp"},
    {"II", "tif", "image/tiff"},     {"MM", "tif", "image/tiff"},
};

// Where a report and its subreports are written.
class XmlDocument {
 public:
  // An empty `ownName` leaves the output to the engine, and pictures then stand in the document
  // whatever `picturesBeside` says. "/out/sales.xml" is split into the folder "/out/" and the name
  // "sales.xml", and its pictures begin with "sales_". Without a slash, npos + 1 is 0 and the
  // folder is empty.
  XmlDocument(const ExportJobInfo& job, const std::string& ownName, bool picturesBeside) {
    if (!ownName.empty()) files_ = std::make_unique<NewFiles>(ownName);
    const size_t name = ownName.rfind('/') + 1;
    output_ = files_ ? ownOutput(files_->Add(ownName.substr(name))) : engineOutput(job, /*file=*/0);
    folder_ = ownName.substr(0, name);
    // If there is no dot, or only one in the folder, the length wraps to a huge number and substr
    // takes the whole name: "/out.d/sales" gives "sales_".
    if (files_ && picturesBeside) pictureName_ = ownName.substr(name, ownName.rfind('.') - name) + '_';
    // XmlFile starts the document in its constructor, so output_ has to exist by now.
    xml_ = std::make_unique<XmlFile>([this](std::string_view bytes) { output_->write(bytes); });
  }

  XmlFile& xml() { return *xml_; }
  // isSuppressed compares this by address. It has to be set before the first element begins.
  const ExportXmlName* root = nullptr;

  // Fills the element that is open. A picture of an unknown format leaves it empty.
  void writePicture(std::string_view bytes) {
    const auto* type = std::ranges::find_if(
        kPictureTypes, [&](const PictureType& type) { return bytes.starts_with(type.firstBytes); });
    if (type == std::end(kPictureTypes)) return;
    if (pictureName_.empty()) {
      xml_->text(std::string("data:") + type->mimeType + ";base64,");
      xml_->bytes(bytes);
      return;
    }
    // The numbers run on through subreports, which share this document: sales_1.png may be
    // followed by sales_2.jpg.
    const std::string name = pictureName_ + std::to_string(pictures_.size() + 1) + '.' + type->extension;
    const std::unique_ptr<FormatOutput> picture = ownOutput(files_->Add(name));
    picture->write(bytes);
    picture->finish();
    // A picture is listed once it is finished, with its folder. The document gets the bare name,
    // so that both can be moved together.
    pictures_.push_back({folder_ + name, type->mimeType});
    xml_->text(name);
  }

  // The order runs from the inside out: the XML writer hands over what it still holds, then the
  // output ends, and the files are published last.
  void finish() {
    xml_->finish();
    output_->finish();
    if (files_) files_->Publish();
  }
  const auto& pictures() const { return pictures_; }  // those beside the document

 private:
  std::unique_ptr<NewFiles> files_;   // if the library names them itself
  std::string folder_, pictureName_;  // without a name, pictures stand in the document
  std::vector<std::pair<std::string, const char*>> pictures_;
  std::unique_ptr<FormatOutput> output_;
  // Declared behind output_ and so destroyed before it, since it writes through it.
  std::unique_ptr<XmlFile> xml_;
};

// The report, or one of its subreports.
class XmlReport : public RecordJob {
 public:
  // The main report has no document until setDocument; a subreport is given its parent's.
  explicit XmlReport(const ExportReportInfo& report, XmlDocument* document = nullptr)
      : RecordJob(report), document_(document) {}

  void start() override { beginElement(report().xmlName); }
  // The base class goes first, so that whatever it may still write falls inside the report's
  // element.
  void finish() override {
    RecordJob::finish();
    endElement(report().xmlName);
  }

 protected:
  void setDocument(XmlDocument& document) { document_ = &document; }

 private:
  // The element of an area is not begun here but with its first section that is written. An area
  // that shows nothing therefore leaves no empty element.
  void beginArea(const ExportAreaInfo&) override { areaIsOpen_ = false; }
  void endArea(const ExportAreaInfo& area) override {
    if (std::exchange(areaIsOpen_, false)) endElement(area.xmlName);
  }
  void showSection(const ExportAreaInfo& area, const ExportSectionInfo& section) override {
    // An area without objects comes only for its conditions, or for the name of its group.
    if (std::ranges::none_of(area.sections, [](auto* each) { return each->objects.count != 0; })) return;
    // The first section opens the area, and later ones find the flag set.
    if (!std::exchange(areaIsOpen_, true)) beginElement(area.xmlName);
    // The test above is for the whole area, so a section without objects still gets its element if
    // another section of the area has some.
    beginElement(section.xmlName);
    for (const auto& line : linesOf(section))
      for (const ExportReportObjectInfo* object : line)
        if (shows(*object)) writeObject(*object);
    endElement(section.xmlName);
  }

  void writeObject(const ExportReportObjectInfo& object) {
    using enum ExportObjectKind;
    switch (object.kind) {
      case Field:
      case Text:
        beginElement(object.xmlName);
        // The value goes with its element. Without this test, the text of a suppressed field would
        // stand loose between the elements of its section.
        if (!isSuppressed(object.xmlName)) xml().text(textOf(object));
        return endElement(object.xmlName);
      case Subreport: return writeSubreport(object);
      case Grid: return writeGrid(object);
      case BlobField:
      case Ole:
      case Chart:
      case Map: return writePicture(object);
      default: return;  // lines and boxes
    }
  }

  // The design marks all pictures as having no text. They have an element all the same.
  void writePicture(const ExportReportObjectInfo& object) {
    const ExportPicture* picture = nullptr;
    expectDone(job().GetPicture(job().context, &object, &picture));
    // Only a missing name is tested, not the suppressed mark. That is why writeTag and
    // xml().endElement() are called directly here: beginElement and endElement would skip a marked
    // one.
    if (!picture->length || !object.xmlName) return;
    writeTag(*object.xmlName);
    // Encoded pictures keep their bytes. Others are drawn into a bitmap and stored as PNG, and if
    // there is no bitmap, the element stays empty.
    if (picture->kind == ExportPictureKind::Encoded)
      document_->writePicture({static_cast<const char*>(picture->bytes), picture->length});
    else if (const std::optional<Bitmap> drawn = bitmapOf(*picture))
      document_->writePicture(writePng(*drawn));
    xml().endElement();
  }

  void writeSubreport(const ExportReportObjectInfo& object) {
    const auto* subreport = static_cast<const ExportSubreportObject*>(object.details);
    if (!subreport) return;
    beginElement(object.xmlName);
    // A job of its own, so its areaIsOpen_ does not disturb that of the area around it. The shared
    // document nests its elements at this place.
    XmlReport part(*subreport->report, document_);
    exportSubreport(object, part);
    endElement(object.xmlName);
  }

  void writeGrid(const ExportReportObjectInfo& object) {
    if (!object.details) return;
    beginElement(object.xmlName);
    // The loop's last clause closes the Row that its body began. Row and Cell are fixed names,
    // written even if the grid's own element is suppressed.
    for (GridRows rows(job(), object); rows.next(); xml().endElement()) {
      xml().beginElement("Row");
      for (const GridCell& cell : rows.cells()) {
        xml().beginElement("Cell");
        std::string text;
        appendPlain(text, cell.value, 'T');
        xml().text(text);
        xml().endElement();
      }
    }
    endElement(object.xmlName);
  }

  std::string textOf(const ExportReportObjectInfo& object) {
    std::string text;
    appendPlain(text, valueOf(object), 'T');
    return text;
  }

  // ---- Elements

  // The document has one element around all others in any case.
  bool isSuppressed(const ExportXmlName* name) const {
    return !name || (name->suppressed && name != document_->root);
  }
  // Must be paired with endElement for the same name: both ask isSuppressed, so either both tags
  // are written or neither.
  void beginElement(const ExportXmlName* name) {
    if (!isSuppressed(name)) writeTag(*name);
  }
  void endElement(const ExportXmlName* name) {
    if (!isSuppressed(name)) xml().endElement();
  }
  void writeTag(const ExportXmlName& name) {
    const Names& allowed = namesFor(name);
    xml().beginElement(allowed.tag);
    for (uint32_t i = 0; i < name.count; ++i) {
      const ExportXmlPart& part = name.attributes[i];
      // Attributes must come before any content of the element. A source object wins over a fixed
      // value, and with neither the attribute is empty.
      if (!allowed.attributes[i].empty())
        xml().attribute(allowed.attributes[i], part.source  ? textOf(*part.source)
                                               : part.value ? part.value
                                                            : "");
    }
  }

  struct Names {
    std::string tag;
    std::vector<std::string> attributes;  // An empty one repeats another, which XML forbids.
  };
  // Names are converted once for each definition and kept by its address, so definitions must stay
  // in place during the job. References into a std::map stay valid when more are added.
  const Names& namesFor(const ExportXmlName& name) {
    const auto [at, isNew] = names_.try_emplace(&name);
    Names& names = at->second;
    if (!isNew) return names;
    // A missing tag becomes "_", which is what xmlName makes of an empty text.
    names.tag = xmlName(name.tag ? name.tag : "");
    for (uint32_t i = 0; i < name.count; ++i) {
      std::string attribute = xmlName(name.attributes[i].name ? name.attributes[i].name : "");
      // "Net %" and "Net $" both become "Net__", so the second is stored empty. The placeholder
      // keeps this list in step with name.attributes, and no real name is empty.
      names.attributes.push_back(std::ranges::count(names.attributes, attribute) ? "" : std::move(attribute));
    }
    return names;
  }

  XmlFile& xml() { return document_->xml(); }

  // Borrowed: the main job's XmlDocument serves its subreports too.
  XmlDocument* document_;
  std::map<const ExportXmlName*, Names> names_;
  bool areaIsOpen_ = false;
};

class XmlExport : public XmlReport {
 public:
  explicit XmlExport(const FormatJobRequest& request)
      : XmlReport(request.report), options_(request.options.as<ExportXmlOptions>()) {
    if (namesItsFile()) files = {{.writtenByLibrary = 1, .fileName = options_.fileName}};
  }
  // The document, its root and the base class's pointer to it must be set before XmlReport::start,
  // which begins the first element.
  void start() override {
    document_ = std::make_unique<XmlDocument>(job(), namesItsFile() ? options_.fileName : "",
                                              options_.multipleFiles != 0);
    document_->root = report().xmlName;
    setDocument(*document_);
    XmlReport::start();
  }
  // Pictures are reported once the document is complete and published.
  void finish() override {
    XmlReport::finish();
    document_->finish();
    for (const auto& [path, mimeType] : document_->pictures()) addFile(path, mimeType);
  }

 private:
  // Null and "" both mean that the engine provides the output.
  bool namesItsFile() const { return options_.fileName && *options_.fileName; }

  // Refers to the request's options, which must outlive the job.
  const ExportXmlOptions& options_;
  std::unique_ptr<XmlDocument> document_;
};

}  // namespace

const FormatLibrary& formatLibrary() {
  // Comes before `library`, which keeps its address.
  static const OptionsForm options = optionsForm<ExportXmlOptions>({offsetof(ExportXmlOptions, fileName)});
  static const FormatLibrary library({
      {0, textId::exportXml, "xml", "application/xml", ExportFeed::Records, makeFormatJob<XmlExport>,
       &options, askForXmlOptions},
  });
  return library;
}

}  // namespace vr

#include "plugins/export/common/entries.h"
