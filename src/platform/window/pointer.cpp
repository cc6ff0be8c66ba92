/*
 * Finds the program's window at a point of the screen, and gives windows a pointer or a frame that
 * marks a drop. Both live on the toolkit's widget for the client area, the pointer's name as a
 * property and the frame as a direct child. So nothing is kept here, and reading them back asks
 * the widget.
 */
#include "platform/window/pointer.h"

#include <QApplication>
#include <QCursor>
#include <QRubberBand>
#include <QVariant>
#include <QWidget>

#include "platform/window/internal.h"
#include "platform/window/style.h"

namespace vr {

static constexpr char kNameProperty[] = "pointerFromResources";

CWnd* windowFromPoint(Point onScreen) {
  if (!qobject_cast<QApplication*>(QCoreApplication::instance())) return nullptr;
  // The climb ends at the top of a window and does not go on to its owner: over a disabled dialog
  // the answer is null.
  Peer* at = Peer::around(QApplication::widgetAt(onScreen.x, onScreen.y));
  while (at && !(at->object && at->widget->isEnabled())) at = at->isWindow() ? nullptr : at->parent();
  return at ? at->object : nullptr;
}

static std::optional<QCursor> loadPointer(std::string_view idOrName) {
  const std::string* file = resources().file(FileKind::Cursor, idOrName);
  QImage picture;
  if (!file || !picture.loadFromData(reinterpret_cast<const uchar*>(file->data()), int(file->size())))
    return {};
  // The hot spot is found row by row: a picture that is clear but for (5, 2) and (1, 3) points
  // with (5, 2).
  for (int y = 0; y < picture.height(); ++y)
    for (int x = 0; x < picture.width(); ++x)
      if (qAlpha(picture.pixel(x, y))) return QCursor(QPixmap::fromImage(picture), x, y);
  return {};
}

void setPointer(CWnd& window, std::string_view idOrName) {
  Peer* peer = Peer::of(&window);
  if (!peer || pointerOf(window) == idOrName) return;
  const std::optional<QCursor> pointer = loadPointer(idOrName);
  // A name without a picture is stored as no name, so the early return above does not stop a later
  // try.
  peer->client->setProperty(kNameProperty, pointer ? QVariant(qt(idOrName)) : QVariant());
  if (pointer)
    peer->client->setCursor(*pointer);
  else
    peer->client->unsetCursor();
}

std::string pointerOf(const CWnd& window) {
  const Peer* peer = Peer::of(&window);
  return peer ? fromQt(peer->client->property(kNameProperty).toString()) : std::string();
}

static QRubberBand* markIn(const CWnd& window) {
  const Peer* peer = Peer::of(&window);
  return peer ? peer->client->findChild<QRubberBand*>(QString(), Qt::FindDirectChildrenOnly) : nullptr;
}

void showDropMark(CWnd& window, std::optional<Rect> place) {
  if (!window) return;
  QRubberBand* mark = markIn(window);
  if (!place) return delete mark;
  if (!mark) mark = new QRubberBand(QRubberBand::Rectangle, Peer::of(&window)->client);
  mark->setGeometry(qt(*place));
  mark->show();
}

std::optional<Rect> dropMarkOf(const CWnd& window) {
  const QRubberBand* mark = markIn(window);
  return mark ? std::optional(rectOf(mark->geometry())) : std::nullopt;
}

}  // namespace vr
