#include "framework/controls/control_access.h"
#include "framework/controls/edit_text.h"
#include "framework/foundation/text/string_patterns.h"

// ---- Window layouts ----

void EditText::Read(GlobalSerialStream& stream) {
  const int32_t version = stream.ReadClassVersion(kClassName);
  FWView::Read(stream);
  if (!FWKnowsVersion(version, 2, kClassName)) return;
  FWRect storedFrame;
  stream.ReadFormat(&storedFrame, "4s", sizeof storedFrame);
  if (version == 1) stream.Skip(sizeof(FWRect) + sizeof(FWPoint));  // places that follow from the frame
  stream.ReadCString(title);
  mustMatchWhole = stream.ReadByte() != 0;
  isPatternOn = stream.ReadByte() != 0;
  allowsExpression = stream.ReadByte() != 0;
  patternKind = int8_t(stream.ReadByte());
  if (version == 1) stream.Skip(1 + 2 * sizeof(FWRect) + sizeof(double));  // of no use any more
  storedValue = stream.ReadLong();
  pattern = isPatternOn ? FWStringPattern(patternKind, allowsExpression) : nullptr;
  if (version == 1) {
    SetBounds(GetBounds());
  } else {
    LayOutFromFrame(storedFrame);
  }
}

void EditText::Write(GlobalSerialStream& stream) {
  stream.WriteClassVersion(kClassName, 2);
  FWView::Write(stream);
  stream.WriteFormat(&frame, "ssss");
  stream.WriteString(title);
  stream.WriteByte(mustMatchWhole);
  stream.WriteByte(isPatternOn);
  stream.WriteByte(allowsExpression);
  stream.WriteByte(patternKind);
  stream.WriteLong(storedValue);
}

// ---- By window and id ----

void EditText::GSetString(FWWindow* window, int32_t id, std::string_view text, FWDrawContext* context) {
  auto* const field = FWFindControl<EditText>(window, id, "GSetString");
  if (!field) return;
  field->SetText(text);
  FWRedraw(*field, context);
}

void EditText::GSetLong(FWWindow* window, int32_t id, int32_t value, FWDrawContext* context) {
  auto* const field = FWFindControl<EditText>(window, id, "GSetLong");
  if (!field) return;
  field->SetLong(value);
  FWRedraw(*field, context);
}

void EditText::GSetFloat(FWWindow* window, int32_t id, double value, FWDrawContext* context) {
  auto* const field = dynamic_cast<EditText*>(window->ViewMngr().FindViewByID(id));
  if (!field) return;
  field->SetFloat(value);
  FWRedraw(*field, context);
}

void EditText::GGetString(FWWindow* window, int32_t id, FWString* out, FWView* view) {
  if (auto* const field = FWFindControl<EditText>(window, id, "GGetString", view)) field->GetText(out);
}

int32_t EditText::GGetLong(FWWindow* window, int32_t id, FWView* view) {
  auto* const field = FWFindControl<EditText>(window, id, "GGetLong", view);
  return field ? field->GetLong() : 0;
}

float EditText::GGetFloat(FWWindow* window, int32_t id, FWView* view) {
  auto* const field = FWFindControl<EditText>(window, id, "GGetFloat", view);
  return field ? field->GetFloat() : 0;
}
