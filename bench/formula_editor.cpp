// A formula of 60,000 characters is loaded and coloured. Then words are typed into its beginning, middle and
// end, and shown letter by letter.
#include <QApplication>
#include <QKeyEvent>
#include <QPlainTextEdit>
#include <QTextBlock>

#include "compare.h"
#include "designer/formula/pane.h"
#include "formula/host.h"
#include "formula/parse/formula_object.h"
#include "platform/window/application.h"
#include "platform/window/style.h"

using namespace vr;

namespace {

// Measures how the formula pane and a QPlainTextEdit cope with a long text that is loaded and then
// edited in 30 places. main creates both widgets beforehand, with the same font and geometry, and
// compare runs one function for each. Both functions replace the whole text, go to a line, let
// type send the keys, and finally check the length, so a lost key stops the benchmark.
constexpr Rect kPlace{0, 0, 700, 500};
constexpr int kCharacters = 60000, kVisits = 30;
// The apostrophe starts a comment in Basic, so typing it changes the colour of the rest of the
// line.
constexpr std::string_view kTyped = "If {Orders.Net} > 10 Then \"late\" ' now";

std::string longFormula() {
  std::string text;
  // The length is tested before a whole block is added, so the text ends slightly above
  // kCharacters; the checks below use its real size.
  for (int i = 0; text.size() < kCharacters; ++i)
    text += "If {Orders.Ship Date} > CDate(2001, 3, 15) Then ' the month's first half, " + std::to_string(i) +
            "\n  total = total + {Orders.Amount} * " + std::to_string(i) + "\nEnd If\n";
  return text;
}

// Both get the same keys, where a person's reach the window.
void type(QWidget& into) {
  for (const char c : kTyped) {
    QKeyEvent press(QEvent::KeyPress, 0, Qt::NoModifier, QString(QChar(c)));
    QApplication::sendEvent(&into, &press);
    // Handling the messages after each key lets the letter be painted before the next one arrives.
    PumpMessages();
  }
}

}  // namespace

int main(int argc, char** argv) {
  // Qt reads this when the application is constructed, so it must come first.
  setenv("QT_QPA_PLATFORM", "offscreen", 1);
  QApplication application(argc, argv);
  keepFreedMemory();
  const std::string formula = longFormula();

  FormulaEditCtrl pane;
  must(pane.CreateEx(0, pane.windowClass(), {}, WS_VISIBLE, kPlace, nullptr, 1));
  pane.SetSyntax(FLSyntax::Basic);
  pane.SetKeywords(FLFormulaObject::BuildKeywordList(FLSyntax::Basic));
  pane.SetColours({.font = "Courier", .colouring = true});
  // Taken before the peer exists, so that the front widget cannot be the peer's.
  QWidget* ours = QApplication::topLevelWidgets().front();

  QPlainTextEdit peer;
  peer.setFont(ours->font());
  peer.setLineWrapMode(QPlainTextEdit::NoWrap);
  peer.setGeometry(ours->geometry());
  peer.show();
  PumpMessages();

  compare(
      "formula_editor", "QPlainTextEdit",
      [&] {
        pane.SetText(formula);
        for (int visit = 0; visit < kVisits; ++visit) {
          // Visit 15 of 30 lands on the middle line. The typed text has no line break, so the
          // number of lines stays the same.
          pane.GoToLineColumn(pane.GetLineCount() * visit / kVisits, 0);
          type(*ours);
        }
        must(pane.GetText().size() == formula.size() + kVisits * kTyped.size());
      },
      [&] {
        peer.setPlainText(QString::fromStdString(formula));
        for (int visit = 0; visit < kVisits; ++visit) {
          QTextCursor caret(peer.document()->findBlockByNumber(peer.blockCount() * visit / kVisits));
          peer.setTextCursor(caret);
          type(peer);
        }
        // The text is plain ASCII, so its UTF-8 bytes count the same as its characters.
        must(peer.toPlainText().toStdString().size() == formula.size() + kVisits * kTyped.size());
      });
}
