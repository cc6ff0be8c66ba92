#include "platform/ole/image_file.h"

#include <QBuffer>
#include <QImageReader>
#include <QPainter>

namespace vr {

std::optional<Bitmap> readImageFile(std::string_view bytes) {
  QByteArray data = QByteArray::fromRawData(bytes.data(), qsizetype(bytes.size()));
  QBuffer buffer(&data);
  QImageReader reader(&buffer);
  reader.setDecideFormatFromContent(true);
  reader.setAutoTransform(true);  // as the camera was held
  QImage image = reader.read();
  if (image.isNull()) return {};
  // Of a file that does not tell its resolution the toolkit says that it is the screen's: it keeps ours.
  QImage untold(1, 1, QImage::Format_RGB32);
  bool told =
      image.dotsPerMeterX() != untold.dotsPerMeterX() || image.dotsPerMeterY() != untold.dotsPerMeterY();
  int dpiX = qRound(image.dotsPerMeterX() * 0.0254), dpiY = qRound(image.dotsPerMeterY() * 0.0254);
  if (image.hasAlphaChannel()) {
    QImage paper(image.size(), QImage::Format_RGB32);
    paper.fill(Qt::white);
    QPainter painter(&paper);
    painter.drawImage(QRect(QPoint(), image.size()), image);
    painter.end();
    image = paper;
  }
  image.convertTo(QImage::Format_RGB32);
  Bitmap bitmap(image.width(), image.height());
  if (told && dpiX > 0 && dpiY > 0) {
    bitmap.dpiX = dpiX;
    bitmap.dpiY = dpiY;
  }
  for (int y = 0; y < image.height(); ++y)
    std::memcpy(bitmap.row(y), image.constScanLine(y), size_t(image.width()) * sizeof(uint32_t));
  return bitmap;
}

}  // namespace vr
