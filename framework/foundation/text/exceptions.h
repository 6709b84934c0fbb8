#pragma once

// What framework code throws, by value. The message is a clause such as "the disk is full", which lives as
// long as the program.
class FWException {
 public:
  explicit FWException(const char* text) : message(text) {}
  virtual ~FWException() = default;

  virtual const char* GetMessage() const { return message; }
  bool IsReported() const { return reported; }

  // Tell the person once, however many handlers ask: "Could not (save the file) because (message)." and
  // "Sorry, (message)."
  void ReportCouldNot(const char* action);
  void ReportSorry();

 private:
  const char* message;
  bool reported = false;
};

void FWReportCouldNot(const char* reason, const char* action);

// Reports that a check inside the program has failed. The place is the name of the check, which it keeps when
// code moves, so that reports can be compared; some have no line. Returns 1 when the program goes on.
int FWReportAssertion(const char* message, const char* file, int line = 0);

// A program whose window nobody watches does without the reports. What the checks prevent stays prevented.
void FWSetAssertionReports(bool flag);
