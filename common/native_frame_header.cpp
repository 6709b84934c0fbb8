#include "common/native_frame_header.h"

#include "common/byte_writer.h"

template <class Info, class Visitor>
static void VisitNumbers(Info& info, Visitor visit) {
  auto& [time, image, depth, kind, frame, coded, alphaBits, bodyLength, paletteCount, background] = info;
  visit(time, image.top, image.left, image.bottom, image.right, depth, kind, frame.top, frame.left,
        frame.bottom, frame.right, coded, alphaBits, bodyLength, paletteCount, background);
}

ImageInfoRec DecodeImageInfo(Bytes stored) {
  ImageInfoRec info;
  ByteReader in(stored);
  VisitNumbers(info, [&]<class... T>(T&... numbers) { ((numbers = in.Read<T>()), ...); });
  return info;
}

std::string EncodeImageInfo(const ImageInfoRec& info) {
  ByteWriter out;
  VisitNumbers(info, [&](auto... numbers) { out.Add(numbers...); });
  return out.Content();
}
