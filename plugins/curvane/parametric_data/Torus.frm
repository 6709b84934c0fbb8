// A model for formulas of your own. Put them into this folder: Curvane lists them beside those it brings along.
// Pictures of the presets lie in a resource file of the same name.

[general]
  name = Torus;
  comments = A ring, which can be twisted;
  a1_min = 0; a1_max = 360; a1_steps = 96;  // how far the angle A1 goes, and in how many steps
  a2_min = 0; a2_max = 360; a2_steps = 24;  // the same for A2

// A parameter: it can have a slider, and show as a channel where the host animates.
[param] name = tube;  title = Thickness; min = 0; max = 1;  default = 0.4; slider = 1; channel = 1;
[param] name = edges; title = Edges;     min = 2; max = 12; default = 4;   slider = 1;
[param] name = sharp; title = Sharpness; min = 0; max = 0.5; default = 0;  slider = 1;
[param] name = twist; title = Twist;     min = 0; max = 6;  default = 0;   slider = 1;

// Values for all of them.
[preset] name = Ring;  tube = 0.4; sharp = 0;   twist = 0; pictID = 1;
[preset] name = Twist; tube = 0.4; sharp = 0.3; twist = 1; pictID = 2; comments = Its edges run around the ring;

// The point of the surface for each pair of angles A1 and A2, which are degrees. U and V go from 0 to 1 with them,
// but only what uses the angles bends the light on the surface.
[formula]
  turn = A1 * pi / 180;
  round = A2 * pi / 180;
  r = tube * (1 - sharp * (1 - cos(edges * round)) / 2);
  angle = round + twist * turn;
  X = (1 + r * cos(angle)) * cos(turn);
  Y = (1 + r * cos(angle)) * sin(turn);
  Z = r * sin(angle);
