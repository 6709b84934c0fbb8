#include "framework/desktop/font.h"

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H

#include <array>
#include <cmath>
#include <map>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "common/text_encoding.h"

namespace desktop {

namespace {

template <auto release>
struct ReleaseWith {
  template <class T>
  void operator()(T* object) const {
    release(object);
  }
};
using Library = std::unique_ptr<FT_LibraryRec_, ReleaseWith<FT_Done_FreeType>>;
using Face = std::unique_ptr<FT_FaceRec_, ReleaseWith<FT_Done_Face>>;
using Pattern = std::unique_ptr<FcPattern, ReleaseWith<FcPatternDestroy>>;
using CharSet = std::unique_ptr<FcCharSet, ReleaseWith<FcCharSetDestroy>>;
using Config = std::unique_ptr<FcConfig, ReleaseWith<FcConfigDestroy>>;

// What the system has, and the library that reads it.
struct Sources {
  Config config{FcInitLoadConfigAndFonts()};
  Library library;

  Sources() {
    FT_Library opened = nullptr;
    if (FT_Init_FreeType(&opened) == 0) library.reset(opened);
  }
};

// ---- Files ----

// The system's best file for the choice, before all one that has the character. Null when it has no fonts.
Face OpenFace(const Sources& sources, const FontChoice& choice, char32_t character) {
  const bool isSerif = choice.face == FontChoice::Face::serif;
  const bool isBold = choice.isBold || choice.face == FontChoice::Face::system;
  const Pattern wanted(FcPatternBuild(nullptr, FC_FAMILY, FcTypeString, isSerif ? "Times New Roman" : "Arial",
                                      FC_WEIGHT, FcTypeInteger, isBold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR,
                                      FC_SLANT, FcTypeInteger,
                                      choice.isItalic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN, FC_OUTLINE,
                                      FcTypeBool, FcTrue, FC_COLOR, FcTypeBool, FcFalse, nullptr));
  const CharSet characters(FcCharSetCreate());
  FcCharSetAddChar(characters.get(), character);
  FcPatternAddCharSet(wanted.get(), FC_CHARSET, characters.get());
  FcConfigSubstitute(sources.config.get(), wanted.get(), FcMatchPattern);
  FcDefaultSubstitute(wanted.get());

  FcResult result = FcResultNoMatch;
  const Pattern found(FcFontMatch(sources.config.get(), wanted.get(), &result));
  FcChar8* path = nullptr;
  int index = 0;
  if (!found || FcPatternGetString(found.get(), FC_FILE, 0, &path) != FcResultMatch) return nullptr;
  FcPatternGetInteger(found.get(), FC_INDEX, 0, &index);
  FT_Face face = nullptr;
  if (FT_New_Face(sources.library.get(), reinterpret_cast<const char*>(path), index, &face) != 0)
    return nullptr;
  return Face(face);
}

// ---- Letters ----

struct Glyph {
  Rect place;  // from where the pen stands on the baseline
  int32_t advance = 0;
  std::vector<uint8_t> coverage;
};

// Thin letters look too pale on a light ground when their edges have the exact coverage.
uint8_t Strengthen(uint8_t coverage) {
  static const auto strengthened = [] {
    std::array<uint8_t, 256> table;
    for (size_t i = 0; i < table.size(); ++i) {
      table[i] = uint8_t(std::lround(255 * std::pow(double(i) / 255, 0.8)));
    }
    return table;
  }();
  return strengthened[coverage];
}

// Hinted up and down only: lines are sharp, and letters keep their width and distance.
Glyph RenderGlyph(FT_Face face, char32_t character) {
  Glyph glyph;
  if (FT_Load_Char(face, character, FT_LOAD_RENDER | FT_LOAD_TARGET_LIGHT | FT_LOAD_NO_BITMAP) != 0) {
    return glyph;
  }
  const FT_GlyphSlot slot = face->glyph;
  const FT_Bitmap& bitmap = slot->bitmap;
  const auto width = int32_t(bitmap.width), height = int32_t(bitmap.rows);
  glyph.advance = int32_t(std::lround(double(slot->linearHoriAdvance) / 65536));
  glyph.place = {slot->bitmap_left, -slot->bitmap_top, slot->bitmap_left + width, height - slot->bitmap_top};
  for (int32_t y = 0; y < height; ++y) {
    const uint8_t* row = bitmap.buffer + ptrdiff_t(y) * bitmap.pitch;
    std::transform(row, row + width, std::back_inserter(glyph.coverage), Strengthen);
  }
  return glyph;
}

char32_t TakeShownCharacter(std::string_view& text) {
  constexpr char kOldUmlaut = '\x86';  // in texts from before Windows-1252
  if (text[0] == kOldUmlaut) {
    text.remove_prefix(1);
    return U'\u00DC';
  }
  const char32_t character = TakeCharacter(text);
  return character < ' ' ? U' ' : character;
}

// ---- Fonts ----

class FaceFont : public Font {
 public:
  FaceFont(const Sources& sources, const FontChoice& choice);

  int32_t Ascent() const override { return ascent; }
  int32_t Descent() const override { return descent; }
  int32_t Leading() const override { return leading; }
  int32_t Width(std::string_view text) const override;
  size_t Fit(std::string_view text, int32_t width) const override;
  int32_t Draw(const Canvas& canvas, Point baseline, std::string_view text,
               const FWColor& color) const override;

 private:
  const Glyph& Find(char32_t character) const;
  FT_Face FaceWith(char32_t character) const;
  bool AddFace(char32_t character) const;

  const Sources& sources;
  const FontChoice choice;
  int32_t pixelsPerEm = 1, ascent = 0, descent = 0, leading = 0;
  Rect underline;  // without its width

  // Filled on demand. The first face is that of the choice, the others have what it lacks.
  mutable std::vector<Face> faces;
  mutable std::unordered_map<char32_t, Glyph> glyphs;
};

FaceFont::FaceFont(const Sources& sources, const FontChoice& choice)
    : sources(sources), choice(choice), pixelsPerEm(choice.cellHeight), ascent(choice.cellHeight) {
  if (!AddFace(U' ')) return;
  const FT_FaceRec_& face = *faces[0];
  const int32_t cellUnits = face.ascender - face.descender;
  const auto scaled = [&](int32_t units, int32_t pixels, int32_t whole) {
    return int32_t(std::lround(double(units) * pixels / std::max(whole, 1)));
  };
  pixelsPerEm = std::max(scaled(face.units_per_EM, choice.cellHeight, cellUnits), 1);
  FT_Set_Pixel_Sizes(faces[0].get(), 0, FT_UInt(pixelsPerEm));

  const auto inPixels = [&](int32_t units) { return scaled(units, pixelsPerEm, face.units_per_EM); };
  ascent = inPixels(face.ascender);
  descent = inPixels(-face.descender);
  leading = std::max(inPixels(face.height - cellUnits), 0);
  const int32_t thickness = std::max(inPixels(face.underline_thickness), 1);
  underline.top = std::max(inPixels(-face.underline_position) - thickness / 2, 1);
  underline.bottom = underline.top + thickness;
}

// False when the system has no fitting font with the character.
bool FaceFont::AddFace(char32_t character) const {
  Face face = OpenFace(sources, choice, character);
  if (!face || FT_Get_Char_Index(face.get(), character) == 0) return false;
  FT_Set_Pixel_Sizes(face.get(), 0, FT_UInt(pixelsPerEm));
  faces.push_back(std::move(face));
  return true;
}

FT_Face FaceFont::FaceWith(char32_t character) const {
  const auto hasIt = [=](const Face& face) { return FT_Get_Char_Index(face.get(), character) != 0; };
  const auto known = std::ranges::find_if(faces, hasIt);
  if (known != faces.end()) return known->get();
  return AddFace(character) ? faces.back().get() : faces[0].get();
}

const Glyph& FaceFont::Find(char32_t character) const {
  const auto known = glyphs.find(character);
  if (known != glyphs.end()) return known->second;
  const bool hasFont = !faces.empty();
  Glyph glyph = hasFont ? RenderGlyph(FaceWith(character), character) : Glyph{{}, pixelsPerEm / 2, {}};
  return glyphs.emplace(character, std::move(glyph)).first->second;
}

int32_t FaceFont::Width(std::string_view text) const {
  int32_t width = 0;
  while (!text.empty()) width += Find(TakeShownCharacter(text)).advance;
  return width;
}

size_t FaceFont::Fit(std::string_view text, int32_t width) const {
  std::string_view rest = text;
  while (!rest.empty()) {
    std::string_view next = rest;
    width -= Find(TakeShownCharacter(next)).advance;
    if (width < 0) break;
    rest = next;
  }
  return text.size() - rest.size();
}

int32_t FaceFont::Draw(const Canvas& canvas, Point baseline, std::string_view text,
                       const FWColor& color) const {
  Point pen = baseline;
  while (!text.empty()) {
    const Glyph& glyph = Find(TakeShownCharacter(text));
    const Rect place = glyph.place.MovedBy(pen);
    if (!place.IsEmpty()) BlendColor(canvas, place, glyph.coverage.data(), place.Width(), color);
    pen.x += glyph.advance;
  }
  const int32_t width = pen.x - baseline.x;
  if (choice.isUnderlined) {
    Rect line = underline;
    line.right = width;
    FillRect(canvas, line.MovedBy(baseline), color);
  }
  return width;
}

struct Fonts {
  const Sources sources;
  std::map<FontChoice, FaceFont> known;  // goes before its sources
};

}  // namespace

const Font& Font::Find(const FontChoice& choice) {
  constexpr int32_t kTallest = 1000;  // a damaged layout may ask for any size
  static Fonts fonts;
  FontChoice sound = choice;
  sound.cellHeight = std::clamp(choice.cellHeight, 1, kTallest);
  return fonts.known.try_emplace(sound, fonts.sources, sound).first->second;
}

}  // namespace desktop
