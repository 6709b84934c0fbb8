// One outline for each of the two angles. The second bends the first into a body.
[general]
  name = SuperFormula;
  comments = Spheres, stars, cushions and shells from six numbers;
  a1_min = -180; a1_max = 180; a1_steps = 72;
  a2_min = -90;  a2_max = 90;  a2_steps = 36;

[param] name = m;  title = Corners;   min = 0;   max = 20;  default = 0;  slider = 1;
[param] name = n1; title = Roundness; min = 0.1; max = 20;  default = 2;  slider = 1;
[param] name = n2; title = Waist;     min = 0.1; max = 20;  default = 2;  slider = 1;
[param] name = n3; title = Tips;      min = 0.1; max = 20;  default = 2;  slider = 1;
[param] name = a;  title = Width;     min = 0.1; max = 4;   default = 1;  slider = 1;
[param] name = b;  title = Depth;     min = 0.1; max = 4;   default = 1;  slider = 1;

[preset] name = Sphere;     m = 0; n1 = 2;   n2 = 2;   n3 = 2;   a = 1; b = 1; pictID = 20000;
[preset] name = Cushion;    m = 4; n1 = 10;  n2 = 10;  n3 = 10;  a = 1; b = 1; pictID = 20001;
[preset] name = Octahedron; m = 4; n1 = 1;   n2 = 1;   n3 = 1;   a = 1; b = 1; pictID = 20002;
[preset] name = Lantern;    m = 5; n1 = 0.6; n2 = 1.7; n3 = 1.7; a = 1; b = 1; pictID = 20003;
                            a1_steps = 160; a2_steps = 80;

[formula] built_in = SuperFormula;
