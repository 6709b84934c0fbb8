#include "plugins/curvane/dialogs/settings_dialog.h"

#include "common/byte_writer.h"
#include "common/four_char_code.h"
#include "examples/plugin_host/expression_server.h"
#include "plugins/sdk/streams.h"
#include "tests/plugins/plugin_dialogs.h"

using namespace plugin_protocol;
using plugins::CFormula;
using plugins::CFormulaParam;

namespace {

enum Item {
  kOK = 1,
  kCancel,
  kApply,
  kScale,
  kCurrentFormula = 13,
  kChoose,
  kRemove,
  kIsActive,
  kFormulaName,
  kWeight,
  kFirstValue = 22,
  kFirstSlider,
  kFirstButton,
  kFirstExpression,
  kComments = 8,  // of the chooser
  kFormulas = 11,
  kPresets = 13,
  kText = 3,  // of the expression
  kClear = 6,
  kGrip = 7,
};

class CurvaneDialogs : public test_support::PluginDialogs {
 protected:
  CurvaneDialogs() {
    Begin();
    Do({Click(kOK)});  // the introduction
    EXPECT_EQ(host.Call("INTF"), kDone);
  }
  ~CurvaneDialogs() override { EXPECT_EQ(host.Call("FINI"), kDone); }

  // What the scene stores, behind magic, version and five settings.
  std::vector<CFormula> StoredFormulas() {
    std::string bytes = host.Parameters();
    plugins::CMemStream stream({reinterpret_cast<uint8_t*>(bytes.data()) + 32, bytes.size() - 32});
    plugins::CFormulaSet set;
    EXPECT_TRUE(set.Read(stream));
    return set.formulas;
  }

  // As a scene may have stored it.
  void Reopen(const std::string& parameters) {
    EXPECT_EQ(host.Call("FINI"), kDone);
    host.SetParameters(parameters);
    Begin();
  }
  static std::string ParametersOf(const CFormula& formula, int32_t currentFormula = 1,
                                  int32_t editorWidth = 0) {
    plugins::CFormulaSet set;
    set.formulas.push_back(formula);
    plugins::CStream measured;
    set.Write(measured);
    std::string formulas(measured.count, '\0');
    plugins::CMemStream stream({reinterpret_cast<uint8_t*>(formulas.data()), formulas.size()});
    set.Write(stream);
    ByteWriter out;
    out.Add(FourCC("CRVN"), uint32_t{0x10001}, 1.0, int32_t{0}, int32_t{0}, currentFormula, editorWidth);
    return out.Content() + formulas;
  }

  test_support::StandInHost host{plugins::PluginServeCall};

 private:
  void Begin() {
    EXPECT_EQ(host.Call("INIT"), kDone);
    FindServicesRecord services;
    services.areComplete = 1;
    services.services = &plugin_host::ExpressionServerRecord();
    EXPECT_EQ(host.Call("PINF", services), kDone);
  }
};

}  // namespace

TEST_F(CurvaneDialogs, PutChosenFormulasIntoTheScene) {
  std::string comments, name;
  Do({Click(kChoose), ChooseRow(kFormulas, 3), ChooseRow(kPresets, 1), [&] { comments = TextOf(kComments); },
      Click(kOK), Choose(kCurrentFormula, 2), [&] { name = TextOf(kFormulaName); }, Click(kChoose),
      ChooseRow(kFormulas, 1), Click(kOK), Type(kWeight, "0.25"), Click(kOK)});
  EXPECT_EQ(host.Call("INTF"), kDone);
  EXPECT_EQ(comments, "A ring, which can be twisted\r\rIts edges run around the ring");
  EXPECT_EQ(name, "<unnamed>");

  const std::vector<CFormula> formulas = StoredFormulas();
  ASSERT_EQ(formulas.size(), 2);
  EXPECT_STREQ(formulas[0].Name(), "Torus");
  EXPECT_EQ(formulas[0].parameters[3].value, 1);  // the preset's twist
  EXPECT_STREQ(formulas[1].Name(), "Shell");
  EXPECT_EQ(formulas[1].weight.value, 0.25);

  ASSERT_EQ(host.SetMatrices(), kDone);
  ASSERT_EQ(host.Generate(), kDone);
  EXPECT_EQ(host.built.vertices.size(), 97 * 25);  // over the angles of the first one
}

TEST_F(CurvaneDialogs, KeepWhatWasTypedWhenAnotherFormulaShows) {
  Do({Type(kScale, "3"), Type(kFirstValue, "4"), Choose(kCurrentFormula, 2), Click(kChoose),
      ChooseRow(kFormulas, 1), Click(kOK), Type(kFirstValue, "5"), Click(kRemove), Click(kOK)});
  EXPECT_EQ(host.Call("INTF"), kDone);
  const std::vector<CFormula> formulas = StoredFormulas();
  ASSERT_EQ(formulas.size(), 1);
  EXPECT_EQ(formulas[0].parameters[0].value, 4);
  EXPECT_EQ(host.Parameters().substr(8, 8), std::string("\x40\x08\0\0\0\0\0\0", 8));  // the scale
}

TEST_F(CurvaneDialogs, ShowAnExpressionInPlaceOfItsSlider) {
  const auto expect = [](bool hasSlider, const std::string& expression) {
    return [=] {
      EXPECT_EQ(bool(Zq_GetControlVisible(Find(kFirstSlider))), hasSlider);
      EXPECT_EQ(bool(Zq_GetControlEnable(Find(kFirstValue))), hasSlider);
      EXPECT_EQ(bool(Zq_GetControlVisible(Find(kFirstExpression))), !hasSlider);
      EXPECT_EQ(hasSlider ? "" : TextOf(kFirstExpression), expression);
    };
  };
  Do({expect(true, ""), Click(kFirstButton), Type(kText, "2+A1/90"), Click(kOK), expect(false, "2+A1/90"),
      Click(kFirstButton), Click(kCancel), expect(false, "2+A1/90"), Click(kApply), Click(kFirstButton),
      Click(kClear), expect(true, ""), Click(kCancel)});
  EXPECT_EQ(host.Call("INTF"), kCanceled);
  const CFormula formula = StoredFormulas()[0];  // as it was applied
  EXPECT_STREQ(formula.ExpressionOf(formula.parameters[0]), "2+A1/90");
}

TEST_F(CurvaneDialogs, TieSlidersToValues) {
  int32_t most = 0;
  std::vector<int32_t> places;
  const auto wait = [this] { person.PassTime(200); };
  const auto note = [&] { places.push_back(Zq_GetControlValue(Find(kFirstSlider))); };
  Do({[&] { most = Zq_GetControlMax(Find(kFirstSlider)); }, note, Type(kFirstValue, "30"), wait, note,
      Click(kScale), wait, note, [&] { Zq_SetControlValue(Find(kFirstSlider), 0); },
      [&] { Behind(Front())->ControlHit(Behind(Find(kFirstSlider))); }, Click(kOK)});
  EXPECT_EQ(host.Call("INTF"), kDone);
  EXPECT_LT(places[0], most);
  EXPECT_EQ(places[1], places[0]);  // the number may go on
  EXPECT_EQ(places[2], most);
  const CFormulaParam parameter = StoredFormulas()[0].parameters[0];
  EXPECT_EQ(parameter.maximum, 30);  // it moved with the value
  EXPECT_EQ(parameter.value, parameter.minimum);
}

TEST_F(CurvaneDialogs, RememberHowWideTheExpressionWas) {
  std::vector<int32_t> widths;
  const auto measure = [&] {
    int32_t width = 0, height = 0;
    Zq_GetDialogSize(Front(), &width, &height);
    widths.push_back(width);
  };
  const auto drag = [&] {
    const desktop::Point grip = On(kGrip);
    person.Press(grip).Move(grip + desktop::Point{10, 0}).Move(grip + desktop::Point{100, 30}).Release();
  };
  Do({Click(kFirstButton), measure, drag, measure, Click(kCancel), Click(kFirstButton), measure,
      Click(kCancel), Click(kOK)});
  EXPECT_EQ(host.Call("INTF"), kDone);
  ASSERT_EQ(widths.size(), 3);
  EXPECT_NEAR(widths[1], widths[0] + 100, 2);  // by steps of two pixels
  EXPECT_EQ(widths[2], widths[1]);
}

// The host builds the surface anew whenever settings are applied.
TEST_F(CurvaneDialogs, TellWhatIsWrongWithAnExpression) {
  ASSERT_EQ(host.SetMatrices(), kDone);
  host.services[Code("RSET")] = [&](void*) { return host.Generate(); };
  std::string problem, place, reason;
  const auto read = [&] {
    problem = TextOf(3);
    place = TextOf(6);
    reason = TextOf(8);
  };
  Do({Click(kFirstButton), Type(kText, "2*unknown"), Click(kOK), Click(kApply), read, Click(kOK),
      Click(kCancel)});
  EXPECT_EQ(host.Call("INTF"), kCanceled);
  EXPECT_EQ(problem, "An expression can't be calculated.");
  EXPECT_EQ(place, "n1");
  EXPECT_EQ(reason, "A name is unknown.");
}

// A field that names no formula has nothing to weigh. What is chosen there comes behind the others.
TEST_F(CurvaneDialogs, AppendWhatIsChosenBeyondTheList) {
  bool canWeigh = false, canWeighNone = true;
  Do({Choose(kCurrentFormula, 2), Click(kChoose), Click(kOK),
      [&] { canWeigh = Zq_GetControlEnable(Find(kWeight)); }, Choose(kCurrentFormula, 10),
      [&] { canWeighNone = Zq_GetControlEnable(Find(kWeight)); }, Click(kChoose), Click(kCancel),
      Click(kChoose), ChooseRow(kFormulas, 2), Click(kOK),
      [] { EXPECT_EQ(Zq_GetControlValue(Find(kCurrentFormula)) + 1, 3); }, Type(kWeight, "0.5"), Click(kOK)});
  EXPECT_EQ(host.Call("INTF"), kDone);
  EXPECT_TRUE(canWeigh);
  EXPECT_FALSE(canWeighNone);
  const std::vector<CFormula> formulas = StoredFormulas();
  ASSERT_EQ(formulas.size(), 3);
  EXPECT_STREQ(formulas[2].Name(), "Flower");
  EXPECT_EQ(formulas[2].weight.value, 0.5);
}

// Long texts end before the next control, in the middle of no character, and are stored whole.
TEST_F(CurvaneDialogs, KeepLongTextsInTheirPlace) {
  std::string expression = "1", name, label;
  while (expression.size() < 2000) expression += " + 100% \u00e9";
  for (int i = 0; i < 30; ++i) name += "\u00e9%s ";
  std::string text = "[general] name = " + name + "; [formula] X = 0; Y = 0; Z = 0;";
  for (int i = 0; i < 12; ++i) {
    text += "[param] name = p" + std::to_string(i) + "; title = " + name +
            "; min = 0; max = 1; default = " + std::to_string(i) + "; slider = 1;";
  }
  CFormula formula = plugins::MakeFormulaForText();
  ASSERT_TRUE(formula.Parse(text)) << formula.message << formula.detail;
  Reopen(ParametersOf(formula));

  ZqRect before = {}, after = {};
  const auto expectFit = [&](int32_t item, int32_t next, const std::string& whole) {
    const std::string shown = TextOf(item);
    EXPECT_TRUE(shown.ends_with("...")) << shown;
    EXPECT_TRUE(whole.starts_with(shown.substr(0, shown.size() - 3))) << shown;
    EXPECT_NE(shown[shown.size() - 4], '\xC3');
    ZqContext* const context = Zq_MakeContextForDialog(Front());
    ZqRect place = {}, nextPlace = {};
    Zq_GetControlBounds(Find(item), &place);
    Zq_GetControlBounds(Find(next), &nextPlace);
    EXPECT_LE(place.left + Zq_MeasureText(context, shown.c_str(), int32_t(shown.size())), nextPlace.left);
    Zq_DestroyContext(context);
  };
  const auto expectWholeLabel = [] {
    ZqRect place = {};
    Zq_GetControlBounds(Find(kFirstValue), &place);
    EXPECT_GE(place.left, 10);
  };
  Do({expectWholeLabel, [&] { Zq_GetControlBounds(Find(kFirstSlider), &before); },
      [&] { expectFit(kFormulaName, kChoose, name); }, Click(kFirstButton),
      [&] { Zq_SetEditTextString(Find(kText), expression.c_str()); }, Click(kOK),
      [&] { expectFit(kFirstExpression, kFirstButton, expression); }, Click(kApply), Click(kFirstButton),
      Click(kClear), [&] { Zq_GetControlBounds(Find(kFirstSlider), &after); }, Click(kCancel)});
  EXPECT_EQ(host.Call("INTF"), kCanceled);
  EXPECT_TRUE(Zq_AreRectsEqual(&before, &after));
  const CFormula stored = StoredFormulas()[0];
  EXPECT_EQ(stored.ExpressionOf(stored.parameters[0]), expression);
  ASSERT_EQ(stored.parameters.size(), 12);
  EXPECT_EQ(stored.parameters[11].value, 11);
}

TEST_F(CurvaneDialogs, OpenWithOddSettings) {
  CFormula formula = plugins::MakeFormulaForText();
  ASSERT_TRUE(formula.Parse(
      "[param] name = p; min = 0; max = 1; slider = 1; default = 0; [formula] X = p; Y = 0; Z = 0;"));
  formula.parameters[0].minimum = -1.7e308;
  formula.parameters[0].maximum = formula.parameters[0].value = 1.7e308;
  for (const int32_t odd : {INT32_MIN, -1, 0, 11, INT32_MAX}) {
    Reopen(ParametersOf(formula, odd, odd));
    int32_t width = 0, height = 0;
    Do({Choose(kCurrentFormula, 1), Click(kFirstButton), [&] { Zq_GetDialogSize(Front(), &width, &height); },
        Click(kCancel), Click(kOK)});
    EXPECT_EQ(host.Call("INTF"), kDone);
    EXPECT_GE(width, 400) << odd;
    EXPECT_LE(width, 800) << odd;  // as wide as the monitor
    EXPECT_EQ(StoredFormulas()[0].parameters[0].value, 1.7e308);
  }
}
