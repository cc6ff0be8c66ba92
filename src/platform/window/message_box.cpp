/*
 * Shows a message box and answers the id of the chosen button, such as IDOK. A call from a thread
 * other than the toolkit's runs again there while the caller waits. A running script may answer
 * instead of the user; otherwise Box hosts a BoxPeer, whose toolkit buttons finish the dialog with
 * the matching id. Either way the text is noted for MessageWatch, and the raw answer is matched to
 * the buttons of the style before it is returned.
 */
#include "platform/window/message_box.h"

#include <QApplication>
#include <QMessageBox>
#include <QThread>

#include "platform/window/internal.h"
#include "platform/window/message_watch.h"
#include "platform/window/qt.h"
#include "platform/window/screen_follower.h"
#include "platform/window/script.h"
#include "platform/window/script_run.h"
#include "platform/window/window_thread.h"

namespace vr {

namespace {
struct Button {
  int id;
  QMessageBox::StandardButton toolkit;
};
constexpr Button kOk{IDOK, QMessageBox::Ok}, kCancel{IDCANCEL, QMessageBox::Cancel},
    kYes{IDYES, QMessageBox::Yes}, kNo{IDNO, QMessageBox::No};
// The low four bits choose the set: 0x24 gives 4, Yes and No. Numbers past the table fall back to
// OK. The sets are static, so BoxPeer may keep a reference to one.
const std::vector<Button>& buttonsOf(uint32_t style) {
  // By the number of the set (MB_OK ...). Number 2 has no name here, and shows OK.
  static const std::vector<Button> kSets[] = {{kOk}, {kOk, kCancel}, {}, {kYes, kNo, kCancel}, {kYes, kNo}};
  uint32_t set = style & 0xF;
  return kSets[set < std::size(kSets) && !kSets[set].empty() ? set : MB_OK];
}
constexpr QMessageBox::Icon kIcons[] = {QMessageBox::NoIcon, QMessageBox::Critical, QMessageBox::Question,
                                        QMessageBox::Warning, QMessageBox::Information};

struct BoxPeer : ModalPeer {
  Hosted<QMessageBox>* box;
  const std::vector<Button>& buttons;

  BoxPeer(const Creation& c, const QString& text) : ModalPeer(c), buttons(buttonsOf(c.style)) {
    box = attach<QMessageBox>(c);
    box->setTextFormat(Qt::PlainText);
    box->setText(text);
    // MB_ICONEXCLAMATION, 0x30, gives 3, the warning. Numbers past the table take its last icon.
    box->setIcon(kIcons[std::min<size_t>(style >> 4 & 0xF, std::size(kIcons) - 1)]);
    for (auto& b : buttons) box->addButton(b.toolkit);
    // MB_DEFBUTTON3 gives 2, which in a box with only Yes and No is held to 1, the No button.
    box->setDefaultButton(buttons[std::min<size_t>(style >> 8 & 3, buttons.size() - 1)].toolkit);
    box->setEscapeButton(buttons.back().toolkit);
    followScreens(*box);
    // The toolkit reports its own number of the button, which has to become the id that callers
    // know.
    QObject::connect(box, &QDialog::finished, box, [this](int pressed) {
      for (auto& b : buttons)
        if (b.toolkit == pressed) return finish(b.id);
    });
  }
  intptr_t answer(const Msg& m) override {
    if (m.id != WM_CLOSE) return ModalPeer::answer(m);
    finish(buttons.back().id);
    return 0;
  }
};

class Box : public CDialog {
 public:
  Box(CWnd* owner, std::string_view text, std::string_view caption, uint32_t style)
      : CDialog(uint16_t(0), owner), text_(qt(text)), caption_(caption), style_(style) {
    // The pairs go first; otherwise each would become two line breaks.
    text_.replace("\r\n", "\n").replace('\r', '\n');
  }

 protected:
  std::shared_ptr<Peer> makeWindow(CWnd* parent) override {
    Creation c{parent ? Peer::of(parent)->client : nullptr, 0, caption_, style_};
    return createWindow(std::make_shared<BoxPeer>(c, text_), c, this);
  }

 private:
  QString text_;
  std::string caption_;
  uint32_t style_;
};
}  // namespace

int MessageBox(CWnd* owner, std::string_view text, std::string_view caption, uint32_t style) {
  if (mayShowWindows() && qApp && QThread::currentThread() != qApp->thread()) {
    int answer = IDCANCEL;
    // Waiting keeps the captured references valid. In the toolkit's thread the condition above is
    // false, so this second call goes on to the box.
    inWindowThread([&] { answer = MessageBox(owner, text, caption, style); }, /*wait=*/true);
    return answer;
  }
  auto scripted = ScriptRun::answerTo(text);
  if (!scripted && (!owner || !*owner)) owner = hostWindow(QApplication::activeWindow());
  int answer = scripted ? *scripted : Box(owner, text, caption, style).DoModal();
  MessageWatch::Note(text);
  auto& buttons = buttonsOf(style);
  // A script names a button by its id or by its place. The last button stands for a place that the box lacks,
  // and for the -1 of a box that went with its owner.
  for (size_t i = 0; i < buttons.size(); ++i)
    if (buttons[i].id == answer || (scripted && DialogScript::buttonAt(int(i)) == answer))
      return buttons[i].id;
  // IDCANCEL is let through, so a script that cancels a box without a Cancel button gets its last
  // button.
  if (scripted && answer > DialogScript::buttonAt(0) && answer != IDCANCEL)
    throw CResourceException("the message box has no button " + std::to_string(answer));
  return buttons.back().id;
}

}  // namespace vr
