/*
 * Checks what a text object still does when the editor's library cannot be found: editing and
 * formatting an HTML field fail with an error, while a plain field is still formatted, drawn to a
 * PDF and saved with its report. Where the library is found, the test only has itself run without
 * it and returns.
 */
#include "platform/system/library.h"
#include "platform/window/script.h"
#include "platform/window/window.h"
#include "report/text/pdf.h"

using namespace vr;
using namespace vr::textTest;

// Runs again beside a copy of the system that lacks this library.
TEST_CASE(
    "Without the editor's library a message tells who edits, and texts without RTF or HTML still work") {
  if (!findLibrary("vrpaig80.dll").empty()) {
    outputWithout("vrpaig80.so", "Without the editor's library*");
    return;
  }
  TextReport report;
  RDTextObject& text = report.addText("Dear |{Customers.Name}", {}, 0);
  CWnd window;
  for (int i = 0; i < 2; ++i) {  // It is looked for again each time.
    DialogScript::answer("VRPaige library VRPaig80.DLL cannot be found.\rIt should be on the path.", IDOK);
    CHECK(text.BeginInPlaceEdit(window) == error::textEngineFailed);
  }
  CHECK_FALSE(text.IsInEditHighlight());

  Ref<RDParagraphArray> shown = report.formatted(text);
  Pdf pdf;
  text.DrawParagraphs(pdf.context, text.GetContentRect(), {}, false, shown.get());
  // The field is the last element, so what it shows is taken from the formatted paragraphs.
  CHECK(pdf.read("-raw").starts_with("Dear " + (*shown)[0]->GetElements().back()->GetText()));
  CHECK(report.reread()->details().GetObjects().GetSize() == 1);

  // As HTML the same field needs the engine, so formatting fails; the root of the error names the
  // engine.
  changeFieldFormat(*text.GetFieldElement(0), [](auto& f) { f.string.edit().textFormat = vrHTMLText; });
  CHECK(report.format(text, *report.reader(), shown) == error::embeddedFieldNotFormatted);
  CHECK(QMGetCurrentError()->GetRootCode() == error::textEngineFailed);
  CHECK(DialogScript::failures() == "");
}
