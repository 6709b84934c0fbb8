// Petals around an axis, which open upwards.
[general]
  name = Flower;
  comments = A blossom whose petals grow together in the middle;
  a1_min = 0; a1_max = 360; a1_steps = 180;
  a2_min = 0; a2_max = 1;   a2_steps = 24;

[param] name = petals; title = Petals;     min = 1; max = 12; default = 5;   slider = 1;
[param] name = notch;  title = Notches;    min = 0; max = 1;  default = 0.4; slider = 1;
[param] name = lift;   title = Lift;       min = 0; max = 2;  default = 0.7; slider = 1;
[param] name = curl;   title = Curl;       min = 0; max = 1;  default = 0.3; slider = 1;

[preset] name = Blossom; petals = 5; notch = 0.4; lift = 0.7; curl = 0.3; pictID = 20020;
[preset] name = Daisy;   petals = 12; notch = 0.7; lift = 0.2; curl = 0.1; pictID = 20021;
[preset] name = Bell;    petals = 6; notch = 0.1; lift = 1.6; curl = 0.9; pictID = 20022;

[formula]
  turn = A1 * pi / 180;
  width = 1 - notch * (1 - cos(petals * turn)) / 2;
  r = A2 * width;
  X = r * cos(turn);
  Y = r * sin(turn);
  Z = lift * A2 ^ 2 - curl * A2 ^ 6 * width;
