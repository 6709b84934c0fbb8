#include "framework/desktop/qt/file_dialog_controls.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QRadioButton>
#include <map>

#include "framework/desktop/qt/pictures.h"
#include "framework/desktop/qt/texts.h"

namespace desktop {

namespace {

using Control = FileQuestion::Control;
using Kind = Control::Kind;
using WhenUsed = std::function<void(int32_t value, const QString& typed)>;

QWidget* MakeButton(QAbstractButton* button, const Control& control, const WhenUsed& whenUsed) {
  button->setText(ForQt(control.text));
  button->setCheckable(true);
  button->setChecked(control.value != 0);
  QObject::connect(button, &QAbstractButton::clicked, [whenUsed](bool isOn) { whenUsed(isOn, {}); });
  return button;
}

QWidget* MakeList(const Control& control, const WhenUsed& whenUsed) {
  auto* list = new QComboBox;
  for (const std::string& choice : control.choices) list->addItem(ForQt(choice));
  list->setCurrentIndex(control.value);
  QObject::connect(list, &QComboBox::activated, [whenUsed](int32_t index) { whenUsed(index, {}); });
  return list;
}

QWidget* MakeField(const Control& control, const WhenUsed& whenUsed) {
  auto* field = new QLineEdit(ForQt(control.typed));
  QObject::connect(field, &QLineEdit::textEdited, [whenUsed](const QString& typed) { whenUsed(0, typed); });
  return field;
}

QWidget* MakeLabel(const Control& control) {
  auto* label = new QLabel;
  label->setTextFormat(Qt::PlainText);
  label->setText(ForQt(control.text));
  if (control.picture) label->setPixmap(QPixmap::fromImage(MakeImage(*control.picture)));
  return label;
}

QWidget* MakeWidget(const Control& control, const WhenUsed& whenUsed) {
  switch (control.kind) {
    case Kind::checkBox:
      return MakeButton(new QCheckBox, control, whenUsed);
    case Kind::radioButton:
      return MakeButton(new QRadioButton, control, whenUsed);
    case Kind::dropDownList:
      return MakeList(control, whenUsed);
    case Kind::editField:
      return MakeField(control, whenUsed);
    case Kind::picture:
    case Kind::text:
      break;
  }
  return MakeLabel(control);
}

}  // namespace

QWidget* MakeControls(const FileQuestion& question) {
  auto* all = new QWidget;
  auto* rows = new QFormLayout(all);
  std::map<int32_t, QButtonGroup*> groups;
  for (size_t i = 0; i < question.controls.size(); ++i) {
    const Control& control = question.controls[i];
    QWidget* const widget = MakeWidget(control, [&question, i](int32_t value, const QString& typed) {
      if (question.whenControlUsed) question.whenControlUsed(i, value, typed.toStdString());
    });
    const bool hasTextInFront = control.kind == Kind::dropDownList || control.kind == Kind::editField;
    if (hasTextInFront && !control.text.empty()) {
      rows->addRow(ForQt(control.text), widget);
    } else {
      rows->addRow(widget);
    }
    if (control.kind != Kind::radioButton) continue;
    QButtonGroup*& group = groups[control.group];
    if (!group) group = new QButtonGroup(all);
    group->addButton(static_cast<QRadioButton*>(widget));
  }
  return all;
}

}  // namespace desktop
