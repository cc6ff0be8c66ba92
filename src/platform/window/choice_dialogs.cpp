#include "platform/window/choice_dialogs.h"

#include <QColorDialog>
#include <QDialogButtonBox>
#include <QFontDatabase>
#include <QFontDialog>

#include "platform/window/internal.h"
#include "platform/window/screen_follower.h"
#include "platform/window/standard_dialogs.h"

namespace vr {

namespace {
struct ColorPeer : ModalPeer {
  Hosted<QColorDialog>* dialog;
  explicit ColorPeer(const Creation& c) : ModalPeer(c) {
    dialog = attach<QColorDialog>(c);
    followScreens(*dialog);
    dialog->setOption(QColorDialog::DontUseNativeDialog);
  }
};

struct FontPeer : ModalPeer {
  Hosted<QFontDialog>* dialog;
  explicit FontPeer(const Creation& c) : ModalPeer(c) {
    dialog = attach<QFontDialog>(c);
    followScreens(*dialog);
    dialog->setOption(QFontDialog::DontUseNativeDialog);
  }
  // Every window turns a LOGFONT into the toolkit's font and back, in the messages for its own font.
  // f borrows these; afterwards the dialog gets its own font back.
  template <class F>
  void withFont(F&& f) {
    QFont own = dialog->font();
    f();
    dialog->setFont(own);
  }
  // The list has only what is installed: another font is shown as its substitute, and keeps its name.
  void show(const LOGFONT& font) {
    LOGFONT listed = font;
    if (!font.faceName.empty() && !QFontDatabase::hasFamily(qt(font.faceName)))
      listed.faceName = substituteFor(font.faceName);
    name_ = font.faceName;
    substitute_ = listed.faceName;
    withFont([&] {
      answer({WM_SETFONT, 0, intptr_t(&listed)});
      dialog->setCurrentFont(dialog->font());
    });
  }
  LOGFONT chosen(const QFont& font) {
    LOGFONT f;
    withFont([&] {
      dialog->setFont(font);
      answer({WM_GETFONT, 0, intptr_t(&f)});
    });
    if (f.faceName == substitute_) f.faceName = name_;
    return f;
  }

 private:
  std::string name_, substitute_;
};

Creation dialogOver(CWnd* parent) {
  return {parent ? Peer::of(parent)->client : nullptr};
}
}  // namespace

CColorDialog::CColorDialog(Color initial, uint32_t flags, CWnd* parent)
    : CDialog(kColorDialog, parent), color_(Color(uint32_t(initial) & 0xFFFFFF)), flags_(flags) {}

std::shared_ptr<Peer> CColorDialog::makeWindow(CWnd* parent) {
  Creation c = dialogOver(parent);
  auto p = std::make_shared<ColorPeer>(c);
  p->dialog->setCurrentColor(qt(color_));
  QObject::connect(p->dialog, &QColorDialog::currentColorChanged, p->dialog, [p = p.get()](const QColor& q) {
    // The toolkit's dialog outlives the program's for a moment, and still takes a key then.
    if (p->object) static_cast<CColorDialog*>(p->object)->color_ = fromQt(q);
  });
  if (auto* buttons = p->dialog->findChild<QDialogButtonBox*>(); buttons && flags_ & CC_SHOWHELP) {
    buttons->addButton(QDialogButtonBox::Help);
    QObject::connect(buttons, &QDialogButtonBox::helpRequested, p->dialog,
                     [p = p.get()] { p->send(WM_COMMANDHELP); });
  }
  return createWindow(p, c, this);
}
void CColorDialog::SetCurrentColor(Color c) {
  color_ = c;
  if (auto* p = dynamic_cast<ColorPeer*>(peer_)) p->dialog->setCurrentColor(qt(c));
}

CFontDialog::CFontDialog(const LOGFONT& initial, CWnd* parent)
    : CDialog(kFontDialog, parent), font_(initial) {}

std::shared_ptr<Peer> CFontDialog::makeWindow(CWnd* parent) {
  Creation c = dialogOver(parent);
  auto p = std::make_shared<FontPeer>(c);
  p->show(font_);
  QObject::connect(p->dialog, &QFontDialog::currentFontChanged, p->dialog, [p = p.get()](const QFont& q) {
    // As for colours, the program's dialog may have gone.
    if (p->object) static_cast<CFontDialog*>(p->object)->font_ = p->chosen(q);
  });
  return createWindow(p, c, this);
}
void CFontDialog::SetCurrentFont(const LOGFONT& f) {
  font_ = f;
  if (auto* p = dynamic_cast<FontPeer*>(peer_)) p->show(f);
}

}  // namespace vr
