// Values as the toolkit has them.
#include <QApplication>
#include <QColor>
#include <QIconEngine>
#include <QImage>
#include <QPainter>
#include <QPixmap>
#include <QRect>
#include <QString>
#include <QStyle>
#include <QStyleOption>

#include "platform/draw/bitmap.h"
#include "platform/draw/target.h"
#include "platform/window/internal.h"

namespace vr {

QString qt(std::string_view t) {
  // The length is passed along, so the text need not end in a zero.
  return QString::fromUtf8(t.data(), qsizetype(t.size()));
}
std::string fromQt(const QString& t) {
  return t.toStdString();
}
QRect qt(const Rect& r) {
  return {r.left, r.top, r.width(), r.height()};
}
Rect rectOf(const QRect& r) {
  // QRect's own right() and bottom() name the last pixel inside, while a Rect ends one beyond it:
  // x 10 and width 5 give 15 here, not 14.
  return {r.x(), r.y(), r.x() + r.width(), r.y() + r.height()};
}
QColor qt(Color c) {
  return {redOf(c), greenOf(c), blueOf(c)};
}
Color fromQt(const QColor& c) {
  return rgb(uint8_t(c.red()), uint8_t(c.green()), uint8_t(c.blue()));
}
QImage qt(const Bitmap& b) {
  // No line length is given, so the rows must follow one another without gaps, four bytes a pixel.
  return QImage(reinterpret_cast<const uchar*>(b.row(0)), b.width(), b.height(), QImage::Format_ARGB32);
}
// Each picture is a copy, since qt() only points to the pixels of the bitmap.
QPixmap pixmap(const Bitmap& b) {
  const double finest = qApp->devicePixelRatio();  // of all screens
  if (finest == 1) return QPixmap::fromImage(qt(b).copy());
  QPixmap fine = QPixmap::fromImage(qt(enlarged(b, finest)).copy());
  // A picture 32 pixels wide at a ratio of 2 is laid out as 16 wide, and keeps its detail.
  fine.setDevicePixelRatio(finest);
  return fine;
}

namespace {
class PaintedOnce : public QIconEngine {
 public:
  explicit PaintedOnce(QPixmap picture) : picture_(std::move(picture)) {}
  QIconEngine* clone() const override { return new PaintedOnce(*this); }
  QSize actualSize(const QSize&, QIcon::Mode, QIcon::State) override {
    return picture_.deviceIndependentSize().toSize();
  }
  QPixmap pixmap(const QSize& most, QIcon::Mode mode, QIcon::State) override {
    const QPixmap picture = shown(mode);
    // It is made smaller but never larger: a 16 by 16 picture stays so when 32 by 32 is asked for,
    // and becomes 8 by 8 for 8 by 16.
    const bool fits = picture.width() <= most.width() && picture.height() <= most.height();
    return fits ? picture : picture.scaled(most, Qt::KeepAspectRatio, Qt::SmoothTransformation);
  }
  void paint(QPainter* painter, const QRect& place, QIcon::Mode mode, QIcon::State) override {
    painter->drawPixmap(place, shown(mode));
  }

 private:
  QPixmap shown(QIcon::Mode mode) const {
    if (mode != QIcon::Disabled) return picture_;
    QStyleOption option;
    option.palette = QApplication::palette();
    // Made at each call, so it follows the style and palette of the moment.
    return QApplication::style()->generatedIconPixmap(mode, picture_, &option);
  }
  QPixmap picture_;
};
}  // namespace

QIcon iconForOnce(QPixmap picture) {
  // The icon owns the engine and deletes it.
  return QIcon(new PaintedOnce(std::move(picture)));
}
Bitmap fromQt(const QImage& i) {
  // From here a pixel is one 32-bit value, as the copy below needs.
  QImage picture = i.convertToFormat(QImage::Format_ARGB32);
  // An empty image still gives a bitmap of 1 by 1, into which nothing is copied.
  Bitmap b(std::max(1, picture.width()), std::max(1, picture.height()));
  for (int y = 0; y < picture.height(); ++y)
    std::copy_n(reinterpret_cast<const uint32_t*>(picture.constScanLine(y)), picture.width(), b.row(y));
  return b;
}

}  // namespace vr
