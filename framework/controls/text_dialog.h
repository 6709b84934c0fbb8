#pragma once

#include "framework/application/documents/dialogs.h"

class EditText;

// Asks for a line of text.
class FWGetTextDlog : public FWModalDialog {
 public:
  // Tells the person itself what is wrong with a text. The dialog stays open then.
  class Validator {
   public:
    virtual ~Validator() = default;
    virtual bool Validate(const FWString& /*text*/) { return true; }
  };

  // The text is shown first, and replaced by what is entered. Prompt and validator may be null.
  FWGetTextDlog(const char* prompt, FWString* text, Validator* validator)
      : prompt(prompt), text(text), validator(validator) {}

  void Show() override;
  void PrepareModal() override;
  bool ValidateOK(FWView* button) override;

 private:
  const char* const prompt;
  FWString* const text;
  Validator* const validator;
  EditText* edit = nullptr;
};

bool FWGetText(const char* prompt, FWString* text, FWGetTextDlog::Validator* validator = nullptr);
