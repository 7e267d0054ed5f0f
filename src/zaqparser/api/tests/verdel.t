# Texts are validated against the definitions of the object types.
use strict;
use warnings;
use Test::More;
use Lintow;
use Verdel;

sub textOf {
    my $text = Lintow::NEW();
    is($text->loadZAQData([@_]), undef);
    return $text;
}

subtest 'a session is valid until it is spoilt' => sub {
    my $text = Lintow::NEW();
    $text->registerActionHandler(sub { });
    $text->loadZAQFile('samples/turbine-stage.cse');
    is(Verdel::validateObject($text, '/'), undef);
    is($text->isValid('/'), 3);

    my $asked = 0;
    my $validate = \&ZAQ::Validate::validateObject;
    no warnings 'redefine';
    local *ZAQ::Validate::validateObject = sub { ++$asked; $validate->(@_) };
    Verdel::validateObject($text, '/');
    is($asked, 0, 'what is valid is not asked again');
    $text->setStringValue('/PLANE:Outflow/Z', '1 [K]');
    is(Verdel::validateObject($text, '/'), "/PLANE:Outflow/Z: [K] is no unit of Length.\n");
    is($asked, 1, 'only what changed is');
    $text->setStringValue('/PLANE:Outflow/Z', '1 [cm]');
    is(Verdel::validateObject($text, '/'), undef);
    is($text->isValid('/'), 3);
};

subtest 'what is wrong is told' => sub {
    my $text = textOf('PLANE: a', 'Z = 1 [parrots]', 'X = 2 * width', 'Visibility = maybe', 'Wings = 2', 'END',
                      'PARROT: b', 'END', 'RULES:', 'NONSENSE:', 'END', 'END');
    is(Verdel::validateObject($text, '/'), <<'END');
/PLANE:a/Z: [parrots] is no unit.
/PLANE:a/Visibility: 'maybe' is none of the known values (On, Off).
/PLANE:a/Wings: 'Wings' is not a parameter of PLANE objects.
/PARROT:b: 'PARROT' is no object type.
END
    like(Verdel::validateObject(textOf('LINE: l', 'Line Samples = -5', 'END'), '/'), qr/'-5' must be from 2 to /);
    is(Verdel::validateParam($text, '/PLANE:a/X'), undef);
    $text->pushPath('/PLANE:a');
    like(Verdel::validateParam($text, 'Z'), qr/no unit/);
    Verdel::setUnitsChecking($text, 0);
    is(Verdel::validateParam($text, 'Z'), undef);
    Verdel::setUnitsChecking($text, 1);
    is($text->isValid('Z'), 2, 'another strictness asks anew');
    Verdel::setBoundsChecking($text, 0);
    is(Verdel::validateParam($text, 'Visibility'), undef);

    is(Verdel::validateObject($text, '/none'), "validateZAQData: path does not exist\n");
    ok(!eval { Verdel::validateObject({}, '/') });
    like($@, qr/^liteApi is not of type Lintow/);
};

subtest 'a validator that fails is told, and tried again' => sub {
    my $text = textOf('PLANE: a', 'END');
    {
        no warnings qw(redefine once);
        local *ZAQ::Validate::new = sub { die "no rules\n" };
        is(Verdel::validateObject($text, '/'), "validateZAQDataLTH: Internal error creating validator: no rules\n");
    }
    is(Verdel::validateObject($text, '/'), undef);
};

done_testing;
