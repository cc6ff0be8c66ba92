// The Format Editor for a line or a box:
//
//   VFormatBoxSheet sheet(parent, box);
//   if (sheet.DoModal() == IDOK)
//     document.SubmitCommand(std::make_unique<FormatDrawingCommand>(document, box, sheet.GetFormatBefore(),
//                                                                   sheet.GetFormat()));
#pragma once
#include "designer/format/format_rows.h"
#include "designer/format/objects/drawing_format.h"

namespace vr {

class RDBoxObject;
class RDLineObject;

// What lines and boxes share. The format must outlive the window of the page, here and below.
class VLineBoxPage : public FormatRowsPage {
 public:
  explicit VLineBoxPage(DrawingFormat&);

 protected:
  bool OnInitDialog() override;
  void UpdateControls() override;
  void OnRowChanged(uint16_t control) override;
  intptr_t OnMessage(const Msg&) override;

  DrawingFormat& format_;
};

class VLineFormatPage : public VLineBoxPage {
 public:
  VLineFormatPage(DrawingFormat& format, bool horizontal) : VLineBoxPage(format), horizontal_(horizontal) {}
  std::string GetCaption() const override;

 protected:
  bool OnInitDialog() override;

 private:
  const bool horizontal_;
};

class VBoxFormatPage : public VLineBoxPage {
 public:
  explicit VBoxFormatPage(DrawingFormat&);
  std::string GetCaption() const override;

 protected:
  void UpdateControls() override;
};

class VRoundingPage : public QMPropertyPage {
 public:
  explicit VRoundingPage(DrawingFormat&);

 protected:
  bool OnInitDialog() override;
  void UpdateControls() override { sample_.Invalidate(); }
  intptr_t OnMessage(const Msg&) override;

 private:
  struct Sample : CWnd {
    explicit Sample(const DrawingFormat& format) : format(format) {}
    void OnPaint(CDC&) override;
    const DrawingFormat& format;
  };

  DrawingFormat& format_;
  Sample sample_{format_};
};

class VFormatBoxSheet : public QMPropertySheet {
 public:
  VFormatBoxSheet(CWnd* parent, RDLineObject&);
  VFormatBoxSheet(CWnd* parent, RDBoxObject&);

  ErrorCode Apply() { return ApplyDrawingChanges(object_, before_, format_); }
  // Other selected objects take the difference by ApplyDrawingChanges.
  const DrawingFormat& GetFormatBefore() const { return before_; }
  const DrawingFormat& GetFormat() const { return format_; }

 private:
  VFormatBoxSheet(CWnd* parent, RDDrawingObject&);
  void add(std::unique_ptr<QMPropertyPage>);

  RDDrawingObject& object_;
  const DrawingFormat before_;
  DrawingFormat format_;
  std::vector<std::unique_ptr<QMPropertyPage>> pages_;
};

}  // namespace vr
